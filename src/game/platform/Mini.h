#pragma once
#include <map>
#include <optional>
#include <span>

#include "engine/core/App.h"

// The game can also run as a mini game inside another app, its container, which may open it with a
// link. Functions that need a container do nothing if there is none, as in the installed app.
class Mini : public WeakRefTarget {
public:
    // Parameters of the link that opened the game.
    using Query = std::map<std::string, std::string>;

    explicit Mini(App& app) : app(app) {}

    // Returns the address from which mini games download their assets. Throws if the setting
    // MiniHost is missing.
    std::string GetURL() const;

    std::string GetNormalShareQuery() const;  // parameters of the link that invites new players

    // Handles a message of the container app: the player has returned to the game. `parameters` is
    // a JSON object. If the player has opened a link, it contains the parameters of the link.
    void OnAppShow(const std::string& parameters);
    std::string scene;  // where in the container app the player has opened the game

    // Handles the parameters of the link that has opened the game. Calls the three functions below.
    void CheckAppLaunchOptions(const Query& query);
    void CheckIsTeamPlayerShare(const Query& query);    // sets `wasLaunchedByTeamInvite`
    void CheckShareFriendParams(const Query& query);    // sets `friendInviteUserId`
    void CheckShareTeamPlayParams(const Query& query);  // emits `teamInviteReceived`

    struct ShareTeamPlayParams {             // parameters of a link that invites to a team
        std::optional<std::string> Action;   // if this is "create", the other fields are empty
        std::optional<std::string> Invitor;  // user id of the player who sent the link
        std::optional<std::string> RoomId;   // id of the invitation, which the link calls a room
        std::optional<std::string> Mode;     // "friendsVs" for a snowball fight
    };
    bool wasLaunchedByTeamInvite = false;
    Property<int> friendInviteUserId;  // user id of the player who has shared the link
    Event<const ShareTeamPlayParams&> teamInviteReceived;

    // True for a new player who came from a post in the container app. They can begin before their
    // account is loaded. The client does not set this yet.
    bool isFeedNewUser = false;

    // The first three functions download assets for the next scene while the player is still busy
    // in the current one. In the installed app they do nothing, because it contains all assets.
    void MainToBattle();
    void WelcomeBattleToMain();
    void WelcomeChangeLookToBattle();
    Task<> Download(std::string bundle);

    bool IsLiveMode() const;  // the player streams the game live
    // Returns whether the company behind the container app is still reviewing this version of the
    // game. Always false so far.
    bool InReview(const std::string& /*versionReviewedMini*/) const { return false; }

private:
    void Download(std::span<const char* const> bundles);

    App& app;
};

// Compares two versions such as 1.2.3, number by number; missing numbers count as 0. The result is
// negative if the first version is older. Throws std::invalid_argument if something else than a
// number is found.
int VersionCompare(std::string_view first, std::string_view second);
