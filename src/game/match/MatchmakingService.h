#pragma once
#include "engine/core/App.h"
#include "game/account/Api.h"
#include "game/account/requests/MatchRequests.h"
#include "game/match/InviteService.h"

// How far the search for a battle has come. Match buttons show it.
enum class MatchLook { Normal, Matching, UnCancel };

// Finds the player a companion and a battle, and leads there. Each visit of the main scene has its
// own, as a service of that scene.
class MatchmakingService final : public Component {
public:
    explicit MatchmakingService(Object& object);
    void Start() override;

    void SingleAsync();                                  // looks for anyone
    void TeamAsync(TeamPlayMode mode);                   // with the friend in the player's team
    void OnInviteFriendStartBattle(std::string ticket);  // the friend has found the battle
    void CancelMatchmakingAsync();                       // also at a log-out

    Property<MatchLook> look;
    // While it is true, players can start nothing else.
    bool IsMatchmaking() const { return look.Get() != MatchLook::Normal; }
    Ref<const Tracked> duelButton;  // once the player has come to where duels begin
    bool IsClickable() const { return isClickable; }  // whether a match button takes a tap

private:
    bool Begin();
    Task<> AwaitEquipment();
    Task<> Search();
    Task<> SearchAsTeam(TeamPlayMode mode);
    Task<bool> Create(CreateTicketRequest ask);
    void TakeRefusal(const std::string& message);
    Task<> WaitForMatch();
    Task<> MatchAndConnect(Assignment assignment);
    Task<bool> WaitForRoomReadyToConnect(std::string matchRoomId);
    void CancelAsError();
    static Task<> DeleteTicket(Api& api, std::string id);

    Data& data;
    Api& api;
    InviteService& invites;
    std::string ticketId;  // empty when none is awaited
    int search = 0;        // which one it is; what an earlier one still awaits is not wanted
    bool isClickable = true;
    Loop::TweenId friendCalls = 0;  // gives up on a friend whose search was the first
};

bool IsMatchmaking(const App& app);  // at home

// Why the player cannot begin something else now, such as "玩排位赛": they look for a battle, or
// are in a team. In the words to tell them; empty when nothing keeps them.
std::string WhyNot(const App& app, std::string_view activity);

// The same for changes to their equipment and gems, which the battle already counts on.
std::string WhyNotChange(const App& app, std::string_view what);
