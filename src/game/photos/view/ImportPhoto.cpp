#include "game/photos/view/ImportPhoto.h"

#include "engine/screen/canvas/Pictures.h"
#include "game/account/Account.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/Data.h"
#include "game/photos/Cos.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/NetImage.h"

static Task<bool> UploadAndAddToProfile(App& app, std::string jpeg, int position) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const std::string name = co_await app.Get<Cos>().UploadPhoto(std::move(jpeg));
    if (name.empty() || !data.IsSignedIn(player)) co_return false;
    const auto response = co_await app.Get<Account>().Execute<ImageUploadRequest>(name, position);
    co_return bool(response);
}

Task<bool> UploadProfilePhoto(App& app, std::string jpeg, int position) {
    return RunDetached(app.loop, app.Get<Account>(),
                       UploadAndAddToProfile(app, std::move(jpeg), position));
}

static Task<bool> ImportPhotoFromUrl(App& app, std::string url) {
    if (url.empty()) co_return false;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const auto response = co_await app.Get<Web>().Get(std::move(url));
    const auto photo = response.Succeeded() ? DecodePhoto(response.body) : nullptr;
    if (!photo || !data.IsSignedIn(player)) co_return false;
    co_return co_await UploadProfilePhoto(app, EncodeJpeg(*photo), 0);
}

Task<bool> DownloadAndUpload(App& app, std::string url) {
    return RunDetached(app.loop, app.Get<Account>(), ImportPhotoFromUrl(app, std::move(url)));
}

void DownloadAndUploadWechatFaceURL(App& app, std::string_view url) {
    const std::size_t slash = url.rfind('/');
    if (slash == url.npos) return;
    (void)DownloadAndUpload(app, std::string(url.substr(0, slash + 1)) + "0");
}

Task<> UploadDouyinFaceUrl(App& app, std::string url) {
    if (url.empty()) co_return ToastPlayer(app, "没有获取到抖音头像……");
    constexpr std::string_view smallSize = "100x100";
    if (const std::size_t sizeStart = url.find(smallSize); sizeStart != url.npos)
        url.replace(sizeStart, smallSize.size(), "1080x1080");
    const auto isUploaded =
        co_await WithLoadingOverlay(app, DownloadAndUpload(app, std::move(url)));
    if (!isUploaded) ToastPlayer(app, "上传抖音头像遇到了一些问题……");
}
