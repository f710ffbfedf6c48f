#pragma once
#include <map>
#include <optional>
#include <span>

#include "engine/core/App.h"

// The game can also run as a mini game inside another app, its container, which may open it with a
// link. Functions that need a container do nothing if there is none, as on phones.
class Mini : public WeakRefTarget {
public:
    // Parameters of the link that opened the game.
    using Query = std::map<std::string, std::string>;

    explicit Mini(App& app) : app(app) {}

    // Returns the address from which containers download the assets of this version. Throws if the
    // setting MiniHost is missing.
    std::string GetURL() const;

    // Parameters of a link with which players invite others.
    std::string GetNormalShareQuery() const;

    // A container calls this when it shows the game again. `parameters` is a JSON object; it can
    // contain the parameters of a link.
    void OnAppShow(const std::string& parameters);
    std::string scene;  // the place in the container from which the player has opened the game

    // These functions do what the link that opened the game asks for.
    void CheckAppLaunchOptions(const Query& query);
    void CheckIsTeamPlayerShare(const Query& query);
    void CheckShareFriendParams(const Query& query);
    void CheckShareTeamPlayParams(const Query& query);

    struct ShareTeamPlayParams {
        std::optional<std::string> Action, Invitor, RoomId, Mode;
    };
    bool launchByTeamPlayShare = false;
    Property<int> shareAddFriendUserIdRx;  // user id of the player who has shared the link
    Event<const ShareTeamPlayParams&> shareTeamPlayParamsRx;

    // True for new players who come from the container's feed. They can play before they have an
    // account: they choose their appearance first, and skip the steps for the real name and the
    // nickname.
    bool isFeedNewUser = false;

    // In a container, these functions download assets for the next scene while the player is still
    // busy in the current one. A phone has all assets, and does not call the last of these
    // functions.
    void MainToBattle();
    void WelcomeBattleToMain();
    void WelcomeChangeLookToBattle();
    Task<> Download(std::string bundle);

    bool IsLiveMode() const;
    // Returns whether the container's platform is reviewing this version. Only a container's build
    // compares the versions.
    bool InReview(const std::string& /*versionReviewedMini*/) const { return false; }

private:
    void Download(std::span<const char* const> bundles);

    App& app;
};

// Compares two versions part by part; missing parts count as 0. The result is negative if the first
// one is older. Throws std::invalid_argument if a part is not a number. A container's build uses it
// for InReview.
int VersionCompare(std::string_view first, std::string_view second);
