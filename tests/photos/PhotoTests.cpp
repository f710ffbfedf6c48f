#include <turbojpeg.h>

#include "engine/encoding/Encoding.h"
#include "engine/screen/canvas/TextureAtlas.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/Data.h"
#include "game/photos/Cos.h"
#include "game/photos/RemoteImageLoader.h"
#include "game/profile/ProfileChanges.h"
#include "tests/account/PhonePlayer.h"
#include "tests/web/CannedServer.h"

// A fake decoder that accepts JPEG files and all bytes that start with "picture". The pixels of the
// image are these bytes.
static std::shared_ptr<Bitmap> Decode(std::string_view bytes) {
    if (!bytes.starts_with("picture") && !bytes.starts_with("\xFF\xD8")) return nullptr;
    const auto picture = std::make_shared<Bitmap>();
    picture->pixels.assign(bytes.begin(), bytes.end());
    return picture;
}

static std::string Load(HeadlessClient& phone, RemoteImageLoader& loader, const std::string& url) {
    const std::shared_ptr<Bitmap> picture = phone.Await(loader.Load(url));
    return picture ? std::string(picture->pixels.begin(), picture->pixels.end()) : "none";
}

TEST_CASE("an image is downloaded once, and invalid files are not cached") {
    CannedServer server(
        {CannedServer::MakeResponse("<html>"), CannedServer::MakeResponse("picture", "404 No"),
         "HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\npicture...",
         CannedServer::MakeResponse("picture 1"), CannedServer::MakeResponse("picture 2")});
    HeadlessClient phone(server.Address());
    const auto folder = phone.folder.path / "imageCache";
    RemoteImageLoader loader(phone.app, folder, Decode);
    const std::string url = server.Address() + "/profile/1_2.JPG/ls";

    for (int i = 0; i < 3; ++i) CHECK(Load(phone, loader, url) == "none");
    CHECK(!std::filesystem::exists(folder));
    CHECK(Load(phone, loader, url + "?a") == "picture 1");
    CHECK(Load(phone, loader, url + "?b") == "picture 1");
    CHECK(server.ReceivedRequests().size() == 4);

    for (const auto& cachedFile : std::filesystem::directory_iterator(folder))
        std::ofstream(cachedFile.path()) << "half a pic";
    CHECK(Load(phone, loader, url) == "picture 2");
    CHECK(Load(phone, loader, "no address") == "none");
}

TEST_CASE("the cache removes the images that were not used for the longest time") {
    CannedServer server({CannedServer::MakeResponse("picture 4")});
    HeadlessClient phone(server.Address());
    const auto folder = phone.folder.path / "imageCache";
    const std::string url = server.Address() + "/";
    {
        RemoteImageLoader loader(phone.app, folder, Decode, 3 * 9);
        std::filesystem::create_directory(folder);
        for (int i = 1; i <= 3; ++i) {
            const auto file = folder / CreateMD5(url + std::to_string(i));
            std::ofstream(file) << "picture " << i;
            std::filesystem::last_write_time(
                file, std::filesystem::file_time_type::clock::now() - std::chrono::hours(9 - i));
        }
        CHECK(Load(phone, loader, url + "1") == "picture 1");
        CHECK(Load(phone, loader, url + "4") == "picture 4");
    }
    std::string cachedFiles;
    for (int i = 1; i <= 4; ++i)
        if (std::filesystem::exists(folder / CreateMD5(url + std::to_string(i))))
            cachedFiles += std::to_string(i);
    CHECK(cachedFiles == "134");
}

TEST_CASE("a photo is uploaded to the signed address, and errors are reported") {
    const std::string uploadAddress =
        R"({"code":200,"data":{"content":"/profile/7_1.JPG?sign=s"}})";
    CannedServer server({CannedServer::MakeResponse(uploadAddress), CannedServer::MakeResponse(""),
                         CannedServer::MakeResponse(uploadAddress),
                         CannedServer::MakeResponse("", "403 Forbidden"),
                         CannedServer::MakeResponse(R"({"code":400,"message":"NoStorage"})")});
    HeadlessClient phone(server.Address());
    phone.storage.SetString("userId", "7");
    Cos cos(phone.app, server.Address());
    const std::string name = phone.Await(cos.UploadPhoto("jpeg"));
    CHECK(name.starts_with("7_"));
    CHECK(server.ReceivedRequests()[0].find("fileName=" + name + ".JPG&") != std::string::npos);
    CHECK(server.ReceivedRequests()[1].starts_with("PUT /profile/7_1.JPG?sign=s HTTP"));
    CHECK(server.ReceivedRequests()[1].ends_with("\r\n\r\njpeg"));
    CHECK(phone.Await(cos.UploadPhoto("jpeg")).empty());
    CHECK(phone.Await(cos.UploadPhoto("jpeg")).empty());
}

static std::string TakePhoto() {
    constexpr int side = 300;
    const std::vector<unsigned char> grey(side * side, 128);
    const tjhandle compressor = tjInitCompress();
    unsigned char* jpegBytes = nullptr;
    unsigned long size = 0;
    tjCompress2(compressor, grey.data(), side, 0, side, TJPF_GRAY, &jpegBytes, &size, TJSAMP_GRAY,
                100, 0);
    std::string jpeg(reinterpret_cast<char*>(jpegBytes), size);
    tjFree(jpegBytes);
    tjDestroy(compressor);
    return jpeg;
}

TEST_CASE("an uploaded photo is downloaded once, then read from the cache") {
    World world;
    PhonePlayer ann(world, "ann");
    Cos cos(ann.app, ann.api.host);
    RemoteImageLoader loader(ann.app, ann.folder.path / "imageCache", Decode);

    const std::string name = ann.Await(cos.UploadPhoto(TakePhoto()));
    REQUIRE(!name.empty());
    const Response<ImageData> photos = ann.Await(ann.account.Execute<ImageUploadRequest>(name, 0));
    REQUIRE(photos);
    CHECK(photos.data.imageList[0] == name);

    const std::string url = cos.GetUrl(photos.data.imageList[0] + ".JPG", ImageType::s256Square);
    const std::string photo = Load(ann, loader, url);
    CHECK(photo.starts_with("\xFF\xD8"));
    // The server ran in this function and now stops, so the photo must come from the cache.
    ann.runAfterFrame = [] {};
    CHECK(Load(ann, loader, url) == photo);
}
