#include "game/start/Mini.h"

#include <charconv>

#include "engine/core/Settings.h"
#include "game/account/ShareCodes.h"
#include "game/data/AppVersion.h"
#include "game/data/Data.h"

std::string Mini::GetURL() const {
    return app.Get<Settings>().Address("MiniHost") + "/mini/" + std::to_string(GetVersion()) +
           "/webgl/";
}

std::string Mini::GetNormalShareQuery() const {
    return "userId=" + IdEncode(app.Get<Data>().me->userId) + "&source=default";
}

static std::optional<std::string> Find(const Mini::Query& query, const char* key) {
    const auto found = query.find(key);
    return found == query.end() ? std::nullopt : std::optional(found->second);
}

void Mini::CheckIsTeamPlayerShare(const Query& query) {
    if (Find(query, "_team_action") == "create" || Find(query, "source") == "playWithMe")
        launchByTeamPlayShare = true;
}

void Mini::CheckShareFriendParams(const Query& query) {
    const auto source = Find(query, "source");
    const auto code = source == "default"      ? Find(query, "userId")
                      : source == "playWithMe" ? Find(query, "invitor")
                                               : std::nullopt;
    if (const int userId = IdDecode(code.value_or("")); userId >= 0)
        shareAddFriendUserIdRx.Set(userId);
}

void Mini::CheckShareTeamPlayParams(const Query& query) {
    const auto action = Find(query, "_team_action");
    if (action.value_or("").empty() && Find(query, "source") != "playWithMe") return;
    if (action == "create") return shareTeamPlayParamsRx.Emit({.Action = action});
    const int invitor = IdDecode(Find(query, "invitor").value_or(""));
    if (invitor < 0) return app.log.LogError("a link to play together names nobody who invites");
    shareTeamPlayParamsRx.Emit(
        {action, std::to_string(invitor), Find(query, "roomId"), Find(query, "playMode")});
}

static int TakePart(std::string_view& version) {
    if (version.empty()) return 0;
    const std::string_view part = version.substr(0, version.find('.'));
    int number = 0;
    const char* end = part.data() + part.size();
    const auto read = std::from_chars(part.data(), end, number);
    if (read.ec != std::errc() || read.ptr != end)
        throw std::invalid_argument("no version: " + std::string(version));
    version.remove_prefix(std::min(part.size() + 1, version.size()));
    return number;
}

int VersionCompare(std::string_view first, std::string_view second) {
    while (!first.empty() || !second.empty()) {
        const int a = TakePart(first), b = TakePart(second);
        if (a != b) return a < b ? -1 : 1;
    }
    return 0;
}
