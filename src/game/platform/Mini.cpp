#include "game/platform/Mini.h"

#include <nlohmann/json.hpp>

#include "engine/core/Numbers.h"
#include "engine/core/Settings.h"
#include "engine/web/Web.h"
#include "game/account/ShareCodes.h"
#include "game/data/AppVersion.h"
#include "game/data/Data.h"
#include "game/platform/MiniContainer.h"

std::string Mini::GetURL() const {
    return app.Get<Settings>().GetUrl("MiniHost") + "/mini/" + std::to_string(GetVersion()) +
           "/webgl/";
}

std::string Mini::GetNormalShareQuery() const {
    return "userId=" + IdEncode(app.Get<Data>().MyUserId()) + "&source=default";
}

static std::optional<std::string> Find(const Mini::Query& query, const char* key) {
    const auto found = query.find(key);
    return found == query.end() ? std::nullopt : std::optional(found->second);
}

static std::string GetText(const nlohmann::json& object, const char* key) {
    const auto found = object.find(key);
    if (found == object.end()) return "";
    return found->is_string() ? found->get<std::string>() : found->dump();
}

void Mini::OnAppShow(const std::string& parameters) {
    app.log.LogDebug("DouyinMini_OnAppShow, param: " + parameters);
    const auto event = nlohmann::json::parse(parameters, nullptr, false);
    if (!event.is_object()) return;
    scene = GetText(event, "scene");
    constexpr const char* fromLink = "10";
    if (GetText(event, "showFrom") != fromLink)
        return app.log.LogDebug("非通过 schema 唤起，忽略处理");
    Query query;
    const auto linkQuery = event.find("query");
    if (linkQuery != event.end() && linkQuery->is_object())
        for (const auto& [key, value] : linkQuery->items())
            if (value.is_string()) query[key] = value;
    CheckAppLaunchOptions(query);
}

void Mini::CheckAppLaunchOptions(const Query& query) {
    CheckIsTeamPlayerShare(query);
    CheckShareFriendParams(query);
    CheckShareTeamPlayParams(query);
}

void Mini::CheckIsTeamPlayerShare(const Query& query) {
    if (Find(query, "_team_action") == "create" || Find(query, "source") == "playWithMe")
        wasLaunchedByTeamInvite = true;
}

void Mini::CheckShareFriendParams(const Query& query) {
    const auto source = Find(query, "source");
    const auto code = source == "default"      ? Find(query, "userId")
                      : source == "playWithMe" ? Find(query, "invitor")
                                               : std::nullopt;
    if (const int userId = IdDecode(code.value_or("")); userId >= 0) friendInviteUserId.Set(userId);
}

void Mini::CheckShareTeamPlayParams(const Query& query) {
    const auto action = Find(query, "_team_action");
    if (action.value_or("").empty() && Find(query, "source") != "playWithMe") return;
    if (action == "create") return teamInviteReceived.Emit({.Action = action});
    const int invitor = IdDecode(Find(query, "invitor").value_or(""));
    if (invitor < 0)
        return app.log.LogError(
            "ignored an invitation link: the id of the player who sent it is missing or invalid");
    teamInviteReceived.Emit(
        {action, std::to_string(invitor), Find(query, "roomId"), Find(query, "playMode")});
}

bool Mini::IsLiveMode() const {
    const auto* container = app.Find<MiniContainer>();
    return container && container->isLiveStreaming;
}

void Mini::MainToBattle() {
    static constexpr const char* bundles[] = {"vfx",          "environment",  "character",
                                              "other_battle", "model_battle", "shader_battle",
                                              "ui_battle",    "sfx_battle"};
    Download(bundles);
}

void Mini::WelcomeBattleToMain() {
    static constexpr const char* bundles[] = {"ui_main", "texture_main"};
    Download(bundles);
}

void Mini::WelcomeChangeLookToBattle() {
    static constexpr const char* bundles[] = {"environment", "other_battle", "model_battle"};
    Download(bundles);
}

void Mini::Download(std::span<const char* const> bundles) {
    if (!app.Find<MiniContainer>() || !app.Get<Settings>().Has("MiniHost")) return;
    for (const char* bundle : bundles) app.loop.Run(*this, Download(std::string(bundle)));
}

// Downloads a file into the container app's cache before the next scene needs it. If that fails,
// the next scene only takes longer to load.
Task<> Mini::Download(std::string bundle) {
    WebRequest request(GetURL() + "StreamingAssets/AssetBundles/" + bundle);
    request.timeout = 600;
    request.maxResponseBytes = 256 << 20;
    const WebResponse response = co_await app.Get<Web>().Get(request);
    app.log.LogDebug(response.Succeeded() ? "下载完成：" + bundle
                                          : "下载失败：" + bundle + response.failure);
}

static int ReadVersionPart(std::string_view& version) {
    if (version.empty()) return 0;
    const std::string_view part = version.substr(0, version.find('.'));
    const auto number = ReadNumber<std::int32_t>(part);
    if (!number)
        throw std::invalid_argument("not a version such as 1.2.3: " + std::string(version));
    version.remove_prefix(std::min(part.size() + 1, version.size()));
    return *number;
}

int VersionCompare(std::string_view first, std::string_view second) {
    while (!first.empty() || !second.empty()) {
        const int a = ReadVersionPart(first), b = ReadVersionPart(second);
        if (a != b) return a < b ? -1 : 1;
    }
    return 0;
}
