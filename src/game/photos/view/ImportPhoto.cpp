#include "game/photos/view/ImportPhoto.h"

#include "engine/screen/canvas/Pictures.h"
#include "game/account/Account.h"
#include "game/account/requests/AccountRequests.h"
#include "game/photos/Cos.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/NetImage.h"

static Task<bool> UploadAndRegister(App& app, std::string jpeg, int position) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const std::string name = co_await app.Get<Cos>().PutPhoto(std::move(jpeg));
    if (name.empty() || !data.IsSignedIn(player)) co_return false;
    const auto photos = co_await app.Get<Account>().Execute<ImageUploadRequest>(name, position);
    co_return bool(photos);
}

Task<bool> UploadProfilePhoto(App& app, std::string jpeg, int position) {
    return RunDetached(app.loop, app.Get<Account>(),
                       UploadAndRegister(app, std::move(jpeg), position));
}

static Task<bool> Import(App& app, std::string address) {
    if (address.empty()) co_return false;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const auto answer = co_await app.Get<Web>().Get(std::move(address));
    const auto photo = answer.Succeeded() ? DecodePhoto(answer.body) : nullptr;
    if (!photo || !data.IsSignedIn(player)) co_return false;
    co_return co_await UploadProfilePhoto(app, EncodeJpeg(*photo), 0);
}

Task<bool> DownloadAndUpload(App& app, std::string address) {
    return RunDetached(app.loop, app.Get<Account>(), Import(app, std::move(address)));
}

void DownloadAndUploadWechatFaceURL(App& app, std::string_view address) {
    const std::size_t slash = address.rfind('/');
    if (slash == address.npos) return;
    (void)DownloadAndUpload(app, std::string(address.substr(0, slash + 1)) + "0");
}

Task<> UploadDouyinFaceUrl(App& app, std::string address) {
    if (address.empty()) co_return ToastPlayer(app, "没有获取到抖音头像……");
    constexpr std::string_view small = "100x100";
    if (const std::size_t at = address.find(small); at != address.npos)
        address.replace(at, small.size(), "1080x1080");
    const auto isThere =
        co_await WithLoadingOverlay(app, DownloadAndUpload(app, std::move(address)));
    if (!isThere) ToastPlayer(app, "上传抖音头像遇到了一些问题……");
}
