/*
 * Loads, edits and signs out the player's account. LoadMe asks the server for it, fills the shared
 * data through SetAccount and picks the next scene; a refused token leads to Logout instead, which
 * clears that same data and the stored keys. The other methods each make one request, and where
 * OrToast wraps it, a text for the player goes along.
 */
#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/AppVersion.h"
#include "game/data/UserData.h"

static constexpr auto noNetwork = "网络连接坏了……";

Task<Outcome<>> Api::InfoMe() { return Entrust(app.loop, *this, LoadMe()); }

Task<Outcome<>> Api::LoadMe() {
    constexpr int tokenRefused = 401;
    const Outcome<StructMe> loaded = co_await Ask<InfoMeRequest>(5, GetVersion());
    const StructMe& account = loaded.data;
    // A reply can succeed and still hold no account. User 0 therefore counts as a failure too, and
    // the caller gets Malformed, because the reply's own ending would say success.
    if (!loaded || account.profile.user == 0) {
        const bool isForgotten = loaded.code == tokenRefused;
        ToastPlayer(app, isForgotten ? "登录过期了，请重新登录。" : noNetwork);
        // Only code 401 signs the player out. After a network failure the stored token stays, so a
        // later attempt can still use it.
        if (isForgotten) Logout();
        co_return {loaded ? Ending::Malformed : loaded.ending, loaded.code, loaded.message};
    }

    SetAccount(app.Get<Tables>(), account, app.Get<WorldTime>().Now(), data);
    app.Get<Storage>().SetString("openId", account.openId);
    const auto oldestAllowed = VersionToInt(account.versionForce);
    // A version equal to the oldest allowed still passes: with 120 required, 119 forces an update
    // and 120 does not. If versionForce yields no number, nothing is forced.
    if (oldestAllowed && GetVersion() < *oldestAllowed) data.forceUpdate = true;
    // With welcomeSteps at 4, a player at step 3 goes to WELCOME and one at step 4 to MAIN.
    const bool isWelcomed = account.profile.welcome >= data.welcomeSteps;
    data.nextScene = isWelcomed ? LoadType::MAIN : LoadType::WELCOME;
    co_return {loaded.ending, loaded.code, loaded.message};
}

void Api::Logout() {
    // Emitted while the token and data.me still exist, so listeners can use them one last time.
    // Those of loggedOut find both gone and nextScene already at LOGIN.
    loggingOut.Emit();
    ForgetTurns();
    for (const char* key : {"token", "userId", "tokenIM", "message"})
        app.Get<Storage>().DeleteKey(key);
    // Late replies must not reach the next player: RememberMedals, for one, checks the user it
    // began with against the one signed in.
    data.me.reset();
    data.isFirstLaunchMainScene = true;
    data.safeQuitFlag = false;  // the next player has not won that battle
    data.nextScene = LoadType::LOGIN;
    loggedOut.Emit();
}

Task<std::shared_ptr<StructUser>> Api::Info(int userId, ItemSchemeType schemeType) {
    const Outcome<StructUserRaw> user =
        co_await OrToast(Ask<InfoRequest>(userId, std::int32_t(schemeType)), noNetwork);
    // Callers must expect null whenever the request fails.
    if (!user) co_return nullptr;
    // Whichever was asked for, it comes as the first loadout.
    co_return UserDataNormalize(app.Get<Tables>(), user.data, 1, app.Get<WorldTime>().Now());
}

Task<Outcome<>> Api::InfoMeUpdate(std::string key, std::string value) {
    return OrToast(Ask<InfoMeUpdateRequest>(key, value), "更新资料遇到了一些问题……");
}

Task<Outcome<BasicClass>> Api::OnboardingUpdate(int position) {
    return Ask<OnboardingUpdateRequest>(position);
}

Task<Outcome<>> Api::WelcomeRealName(std::string realname, std::string id) {
    return Ask<WelcomeRealNameRequest>(realname, id);
}

Task<Outcome<>> Api::WelcomeName(std::string name) { return Ask<WelcomeNameRequest>(name); }

Task<Outcome<>> Api::WelcomeAvatar(StructAvatar avatar) {
    // The binding names each field of StructAvatar, so adding one there stops this from compiling
    // until the request is looked at too.
    const auto [hair, hairColor, eye, eyeColor, skinColor] = avatar;
    return Ask<WelcomeAvatarRequest>(hair, hairColor, eye, eyeColor, skinColor);
}

Task<Outcome<>> Api::WelcomeImage() { return Ask<WelcomeImageRequest>(); }

Task<Outcome<>> Api::SetOnlineVisible(bool visible) {
    return OrToast(Ask<SetOnlineVisibleRequest>(visible), "设置在线状态遇到了一些问题……");
}

Task<Outcome<>> Api::SafeCheck(std::string content) {
    return OrToast(Ask<SafeCheckRequest>(content), "内容提交失败，请重试。");
}

Task<Outcome<>> Api::UpdateAvatar(StructAvatar avatar) {
    const auto [hair, hairColor, eye, eyeColor, skinColor] = avatar;
    return OrToast(Ask<UpdateAvatarRequest>(hair, hairColor, eye, eyeColor, skinColor),
                   "调整外观失败，网络连接坏了……");
}

Task<Outcome<ImageData>> Api::ImageUpload(std::string fileName, int position) {
    return Ask<ImageUploadRequest>(fileName, position);
}

Task<Outcome<ImageData>> Api::DeleteImage(std::string fileName) {
    return OrToast(Ask<DeleteImageRequest>(fileName), noNetwork);
}

Task<Outcome<>> Api::DeleteAccount() { return OrToast(Ask<DeleteAccountRequest>(), noNetwork); }

void Api::SetPushClientId(std::string clientId) {
    if (!clientId.empty()) Go(Ask<SetPushClientIdRequest>(clientId));
}

void Api::LogServer(std::string content) {
    // Logged locally first, so the text is kept even if the request fails. Only the local copy has
    // the prefix.
    app.log.LogDebug("[ServerLog]" + content);
    Go(Ask<LogServerRequest>(content));
}
