#include "game/photos/Cos.h"

#include <random>

#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"

static constexpr double uploadTimeout = 60;

std::string Cos::GetUrl(std::string_view file, ImageType type) const {
    const char* const style = type == ImageType::l1024Square ? "/ls" : "/ss";
    return photoHost + "/profile/" + std::string(file) + style;
}

Task<bool> Cos::PutUrlAsync(std::string file, std::string jpeg) {
    const Response<BasicClass> signedPath = co_await app.Get<Api>().Call<ImageSignRequest>(file);
    if (!signedPath || signedPath.data.content.empty()) co_return false;
    WebRequest request(photoHost + signedPath.data.content, std::move(jpeg));
    request.timeout = uploadTimeout;
    const WebResponse response = co_await app.Get<Web>().Put(request);
    if (!response.Succeeded())
        app.log.LogWarning(file + ": the photo was not uploaded, HTTP status " +
                           std::to_string(response.status) + " " + response.failure);
    co_return response.Succeeded();
}

Task<std::string> Cos::UploadPhoto(std::string jpeg) {
    const std::string name = app.Get<Storage>().GetString("userId") + "_" +
                             std::to_string(app.Get<WallClock>().NowInMilliseconds()) +
                             std::to_string(std::random_device{}() % 1000);
    const bool isUploaded = co_await PutUrlAsync(name + ".JPG", std::move(jpeg));
    co_return isUploaded ? name : "";
}
