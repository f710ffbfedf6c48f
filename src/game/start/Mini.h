#pragma once
#include <map>
#include <optional>

#include "engine/core/App.h"

// The game also comes as a mini game inside two other apps, which open it by links. This is the
// phone's own build: there, what only those apps have answers as if there were none.
class Mini : public Tracked {
public:
    using Query = std::map<std::string, std::string>;  // of the link that opened the game

    explicit Mini(App& app) : app(app) {}

    // From where those apps fetch the assets of this version. Throws without the setting.
    std::string GetURL() const;

    std::string GetNormalShareQuery() const;  // of a link by which a player brings others
    // What an opened link asks for.
    void CheckIsTeamPlayerShare(const Query& query);
    void CheckShareFriendParams(const Query& query);
    void CheckShareTeamPlayParams(const Query& query);

    struct ShareTeamPlayParams {
        std::optional<std::string> Action, Invitor, RoomId, Mode;
    };
    bool launchByTeamPlayShare = false;
    Property<int> shareAddFriendUserIdRx;  // who shared the link
    Event<const ShareTeamPlayParams&> shareTeamPlayParamsRx;

    bool IsLiveMode() const { return false; }
    bool InReview() const { return false; }

private:
    App& app;
};

// Part by part as numbers, missing ones as 0: below 0 when the first is older. Throws
// std::invalid_argument for a part that is no number.
int VersionCompare(std::string_view first, std::string_view second);
