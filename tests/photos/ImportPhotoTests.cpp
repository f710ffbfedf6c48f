#include <doctest/doctest.h>

#include "engine/screen/canvas/Pictures.h"
#include "game/photos/Cos.h"
#include "game/photos/view/ImportPhoto.h"
#include "tests/account/HeadlessClient.h"
#include "tests/web/CannedServer.h"

TEST_CASE("a profile picture from another app is imported, or an error is shown") {
    const std::string done = CannedServer::Answer(R"({"code":200})");
    const std::string picture = CannedServer::Answer(EncodeJpeg(Bitmap(glm::ivec2(8, 8))));
    const std::string way = CannedServer::Answer(R"({"code":200,"data":{"content":"/put"}})");
    const std::string photos =
        CannedServer::Answer(R"({"code":200,"data":{"imageList":["7_1","","","","",""]}})");
    const std::string failed = "上传抖音头像遇到了一些问题……";
    struct {
        std::vector<std::string> answers;
        std::string toast;
    } imports[] = {
        {{picture, way, done, photos}, ""},
        // The response to the last request is lost, so it is repeated.
        {{picture, way, done, CannedServer::hangUp, photos}, ""},
        {{done}, failed},  // not an image
        {{picture, way, CannedServer::hangUp}, failed},
        {{picture, way, done, CannedServer::hangUp}, failed},
    };
    for (const auto& import : imports) {
        CannedServer server(import.answers);
        HeadlessClient phone(server.Address());
        phone.app.log.enable = false;
        phone.app.Provide<Cos>(phone.app, server.Address());
        phone.data.me = std::make_shared<StructUser>();
        phone.api.timeout = 3;
        Task<> work = UploadDouyinFaceUrl(phone.app, server.Address() + "/100x100/me.jpg");
        CHECK(phone.screen.isVeiled);
        while (!work.Done()) phone.Frame();
        CHECK(!phone.screen.isVeiled);
        CHECK(server.Asked()[0].starts_with("GET /1080x1080/me.jpg"));
        CHECK(phone.data.account.Get().profile.image1 == (import.toast.empty() ? "7_1" : ""));
        CHECK(phone.screen.toasts ==
              (import.toast.empty() ? std::vector<std::string>{} : std::vector{import.toast}));
    }
}

TEST_CASE("an imported picture is not added to the next player who signs in") {
    CannedServer server({CannedServer::Answer(EncodeJpeg(Bitmap(glm::ivec2(8, 8))))});
    HeadlessClient phone(server.Address());
    phone.app.Provide<Cos>(phone.app, server.Address());
    phone.data.me = std::make_shared<StructUser>();
    Task<bool> work = DownloadAndUpload(phone.app, server.Address() + "/me.jpg");
    const auto before = std::exchange(phone.data.me, std::make_shared<StructUser>());
    CHECK(!phone.Await(std::move(work)));
    CHECK(server.Asked().size() == 1);
}
