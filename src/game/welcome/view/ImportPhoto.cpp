#include "game/welcome/view/ImportPhoto.h"

#include "engine/screen/canvas/Pictures.h"
#include "game/account/Account.h"
#include "game/account/requests/AccountRequests.h"
#include "game/kit/view/NetImage.h"
#include "game/profile/Changes.h"

Task<bool> DownloadAndUpload(App& app, std::string address) {
    if (address.empty()) co_return false;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const WebRequest request(std::move(address));
    const WebAnswer answer = co_await app.Get<Web>().Get(request);
    const auto photo = answer.Succeeded() ? DecodePhoto(answer.body) : nullptr;
    if (!photo || !data.IsSignedIn(player)) co_return false;

    Task<std::string> put = app.Get<Cos>().PutPhoto(WriteJpeg(*photo));
    const std::string name = co_await put;
    if (name.empty() || !data.IsSignedIn(player)) co_return false;
    Task<Outcome<ImageData>> told = app.Get<Account>().Do<ImageUploadRequest>(name, 0);
    const Outcome<ImageData> photos = co_await told;
    co_return bool(photos);
}

void DownloadAndUploadWechatFaceURL(App& app, std::string_view address) {
    const std::size_t slash = address.rfind('/');
    if (slash == address.npos) return;
    const std::string large = std::string(address.substr(0, slash + 1)) + "0";
    app.loop.Run(app, [](App& app, std::string large) -> Task<> {
        Task<bool> imported = DownloadAndUpload(app, std::move(large));
        (void)co_await imported;
    }(app, large));
}

Task<> UploadDouyinFaceUrl(App& app, std::string address) {
    if (address.empty()) co_return ToastPlayer(app, "没有获取到抖音头像……");
    constexpr std::string_view small = "100x100";
    if (const std::size_t at = address.find(small); at != address.npos)
        address.replace(at, small.size(), "1080x1080");
    std::optional<PlayerWaits> waits(app);
    Task<bool> imported = DownloadAndUpload(app, std::move(address));
    const bool isThere = co_await imported;
    waits.reset();
    if (!isThere) co_return ToastPlayer(app, "上传抖音头像遇到了一些问题……");
}
