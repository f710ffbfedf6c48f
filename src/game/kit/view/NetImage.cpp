#include "game/kit/view/NetImage.h"

#include "engine/screen/canvas/Canvas.h"
#include "game/account/RemoteImageLoader.h"

namespace {

// Keeps an image's photo among the pictures for as long as it is shown.
class NetImage : public Component {
public:
    using Component::Component;
    ~NetImage() override { Forget(); }

    void Load(Image& image, const std::string& next, ImageType type) {
        if (next == fileName) return;
        fileName = next;
        Forget();
        image.picture = "empty";
        if (!next.empty()) app.loop.Run(*this, Fetch(image, next, type));
    }

private:
    Task<> Fetch(Image& image, std::string asked, ImageType type) {
        const std::string url = app.Get<Cos>().GetUrl(asked + ".JPG", type);
        const std::shared_ptr<Bitmap> photo = co_await app.Get<RemoteImageLoader>().Load(url);
        if (asked != fileName) co_return;
        if (!photo) {
            fileName.reset();  // asked for again, it may come
            co_return app.log.LogError("未获取到：" + asked);
        }
        isThere = true;
        app.Get<Canvas>().pictures.Put(Name(), *photo);
        image.picture = Name();
    }

    void Forget() {
        if (std::exchange(isThere, false)) app.Get<Canvas>().pictures.Remove(Name());
    }

    std::string Name() const { return "photo/" + std::to_string(std::uintptr_t(this)); }

    std::optional<std::string> fileName;  // the last that was asked for
    bool isThere = false;
};

}  // namespace

void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type) {
    auto* loader = image.object.Find<NetImage>();
    if (!loader) loader = &image.object.Add<NetImage>();
    loader->Load(image, fileName, type);
}

std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes) {
    constexpr int side = 1024;
    constexpr std::size_t most = 4 * side * side;  // whoever sends it, no phone is filled by it
    auto photo = std::make_shared<Bitmap>(ReadPicture(std::as_bytes(std::span(bytes)), side, most));
    return photo->pixels.empty() ? nullptr : photo;
}
