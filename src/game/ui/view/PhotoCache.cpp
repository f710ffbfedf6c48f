#include "game/ui/view/PhotoCache.h"

#include "engine/screen/canvas/Canvas.h"
#include "game/photos/RemoteImageLoader.h"

SharedPhoto::SharedPhoto(App& app, std::string fileName, ImageType type)
    : app(app),
      fileName(std::move(fileName)),
      url(app.Get<Cos>().GetUrl(this->fileName + ".JPG", type)) {}

SharedPhoto::~SharedPhoto() { app.Get<Canvas>().pictures.Remove(url); }

void SharedPhoto::Load() {
    if (picture.Get() != url && !std::exchange(isLoading, true)) app.loop.Run(*this, Fetch());
}

// Retries a few times, because the connection may be bad. If all attempts fail, there is no photo.
Task<> SharedPhoto::Fetch() {
    constexpr double firstPause = 2, longestPause = 32;
    auto& loader = app.Get<RemoteImageLoader>();
    std::shared_ptr<Bitmap> photo = co_await loader.Load(url);
    for (double pause = firstPause; !photo && pause <= longestPause; pause *= 2) {
        co_await Seconds(app.loop, pause);
        photo = co_await loader.Load(url);
    }
    isLoading = false;
    if (!photo) co_return app.log.LogError("cannot download the photo " + fileName);
    app.Get<Canvas>().pictures.Put(url, std::move(*photo));
    picture.Set(url);
}

std::shared_ptr<SharedPhoto> PhotoCache::Get(const std::string& fileName, ImageType type) {
    std::weak_ptr<SharedPhoto>& known = shown[{fileName, type}];
    if (const auto photo = known.lock()) return photo;
    const auto photo = std::make_shared<SharedPhoto>(app, fileName, type);
    known = photo;
    std::erase_if(shown, [](const auto& entry) { return entry.second.expired(); });
    return photo;
}
