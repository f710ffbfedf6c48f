#pragma once
#include <map>
#include <optional>
#include <span>

#include "engine/core/App.h"

// The game also comes as a mini game inside two other apps, its containers, which open it by links.
// This is the phone's own build: there, what only containers have answers as if there were none.
class Mini : public WeakRefTarget {
public:
    using Query = std::map<std::string, std::string>;  // of the link that opened the game

    explicit Mini(App& app) : app(app) {}

    // From where containers fetch the assets of this version. Throws without the setting.
    std::string GetURL() const;

    std::string GetNormalShareQuery() const;  // of a link by which a player brings others

    // A container's build tells that it shows the game again: a JSON object with what it knows,
    // perhaps a link's query.
    void OnAppShow(const std::string& parameters);
    std::string scene;  // where in the container the player came from

    // What an opened link asks for.
    void CheckAppLaunchOptions(const Query& query);
    void CheckIsTeamPlayerShare(const Query& query);
    void CheckShareFriendParams(const Query& query);
    void CheckShareTeamPlayParams(const Query& query);

    struct ShareTeamPlayParams {
        std::optional<std::string> Action, Invitor, RoomId, Mode;
    };
    bool launchByTeamPlayShare = false;
    Property<int> shareAddFriendUserIdRx;  // who shared the link
    Event<const ShareTeamPlayParams&> shareTeamPlayParamsRx;

    // A newcomer out of a container's feed plays before the game server knows them: they choose
    // their look first, and are asked for neither name nor number.
    bool isFeedNewUser = false;

    // In a container, fetches what the next scene needs while the player is still busy. A phone has
    // it all, and never calls the last.
    void MainToBattle();
    void WelcomeBattleToMain();
    void WelcomeChangeLookToBattle();
    Task<> Download(std::string bundle);

    bool IsLiveMode() const;
    // Whether its platform looks at this version now. A container's build compares them.
    bool InReview(const std::string& /*versionReviewedMini*/) const { return false; }

private:
    void Download(std::span<const char* const> bundles);

    App& app;
};

// Part by part as numbers, missing ones as 0: below 0 when the first is older. Throws
// std::invalid_argument for a part that is no number. For InReview in a container's build.
int VersionCompare(std::string_view first, std::string_view second);
