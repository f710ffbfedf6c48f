#include <doctest/doctest.h>

#include "engine/screen/canvas/Pictures.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/photos/Cos.h"
#include "game/photos/view/ImportPhoto.h"
#include "tests/account/HeadlessClient.h"
#include "tests/web/CannedServer.h"

TEST_CASE("a profile picture from another app is imported, or an error is shown") {
    const std::string success = CannedServer::MakeResponse(R"({"code":200})");
    const std::string pictureResponse =
        CannedServer::MakeResponse(EncodeJpeg(Bitmap(glm::ivec2(8, 8))));
    const std::string uploadAddress =
        CannedServer::MakeResponse(R"({"code":200,"data":{"content":"/put"}})");
    const std::string photoList =
        CannedServer::MakeResponse(R"({"code":200,"data":{"imageList":["7_1","","","","",""]}})");
    const std::string errorText = "上传抖音头像遇到了一些问题……";
    struct {
        std::vector<std::string> serverResponses;
        std::string expectedToast;
    } imports[] = {
        {{pictureResponse, uploadAddress, success, photoList}, ""},
        // The connection is closed without a response to the last of the four requests, so the
        // phone sends this request again.
        {{pictureResponse, uploadAddress, success, CannedServer::closeWithoutResponse, photoList},
         ""},
        {{success}, errorText},  // not an image
        {{pictureResponse, uploadAddress, CannedServer::closeWithoutResponse}, errorText},
        {{pictureResponse, uploadAddress, success, CannedServer::closeWithoutResponse}, errorText},
    };
    for (const auto& import : imports) {
        CannedServer server(import.serverResponses);
        HeadlessClient phone(server.Address());
        phone.app.log.enable = false;
        phone.app.Provide<Cos>(phone.app, server.Address());
        phone.data.me = std::make_shared<StructUser>();
        phone.api.timeout = 3;
        Task<> upload = UploadDouyinFaceUrl(phone.app, server.Address() + "/100x100/me.jpg");
        CHECK(phone.shownMessages.isLoading);
        while (!upload.IsDone()) phone.Frame();
        CHECK(!phone.shownMessages.isLoading);
        CHECK(server.ReceivedRequests()[0].starts_with("GET /1080x1080/me.jpg"));
        CHECK(phone.data.account.Get().profile.image1 ==
              (import.expectedToast.empty() ? "7_1" : ""));
        CHECK(phone.shownMessages.toasts == (import.expectedToast.empty()
                                                 ? std::vector<std::string>{}
                                                 : std::vector{import.expectedToast}));
    }
}

TEST_CASE("an unfinished import of a profile picture is cancelled when another player signs in") {
    CannedServer server({CannedServer::MakeResponse(EncodeJpeg(Bitmap(glm::ivec2(8, 8))))});
    HeadlessClient phone(server.Address());
    phone.app.Provide<Cos>(phone.app, server.Address());
    phone.data.me = std::make_shared<StructUser>();
    Task<bool> upload = DownloadAndUpload(phone.app, server.Address() + "/me.jpg");
    const auto firstPlayer = std::exchange(phone.data.me, std::make_shared<StructUser>());
    CHECK(!phone.Await(std::move(upload)));
    CHECK(server.ReceivedRequests().size() == 1);
}
