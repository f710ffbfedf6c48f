#pragma once
#include "engine/core/App.h"
#include "game/account/Api.h"
#include "game/account/requests/MatchRequests.h"

// How far the search for a companion has come. Match buttons show it.
enum class MatchLook { Normal, Matching, UnCancel };

// Finds the player a companion and a battle, and leads there. Each visit of the main scene has its
// own, as a service of that scene.
class MatchmakingService final : public Component {
public:
    explicit MatchmakingService(Object& object);

    void SingleAsync();             // looks for anyone
    void CancelMatchmakingAsync();  // also at a log-out

    Property<MatchLook> look;
    // While it is true, players can start nothing else.
    bool IsMatchmaking() const { return look.Get() != MatchLook::Normal; }
    bool IsClickable() const { return isClickable; }  // whether a match button takes a tap

private:
    Task<> Search();
    Task<> WaitForMatch();
    Task<> MatchAndConnect(Assignment assignment);
    Task<bool> WaitForRoomReadyToConnect(std::string matchRoomId);
    void CancelAsError();
    static Task<> DeleteTicket(Api& api, std::string id);

    Data& data;
    Api& api;
    std::string ticketId;  // empty when none is awaited
    bool isClickable = true;
};
