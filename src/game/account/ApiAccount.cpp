#include "engine/core/Storage.h"
#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"

static constexpr auto noNetwork = "网络连接坏了……";

void Api::Logout() {
    for (const char* key : {"token", "userId", "tokenIM", "message"})
        app.Get<Storage>().DeleteKey(key);
    data.me.reset();
    data.isFirstLaunchMainScene = true;
    data.nextScene = LoadType::LOGIN;
    loggedOut.Emit();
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
    app.log.LogDebug("[ServerLog]" + content);
    Go(Ask<LogServerRequest>(content));
}
