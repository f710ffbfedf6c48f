#include "game/ui/view/PhotoCache.h"

#include "engine/screen/canvas/Canvas.h"
#include "game/photos/RemoteImageLoader.h"

SharedPhoto::SharedPhoto(App& app, std::string fileName, ImageType type)
    : app(app),
      fileName(std::move(fileName)),
      url(app.Get<Cos>().GetUrl(this->fileName + ".JPG", type)) {}

SharedPhoto::~SharedPhoto() { app.Get<Canvas>().pictures.Remove(url); }

void SharedPhoto::Load() {
    if (picture.Get() != url && !std::exchange(isLoading, true)) app.loop.Run(*this, Download());
}

// Retries a few times, because the connection may be bad. If all attempts fail, the next call of
// Load tries again.
Task<> SharedPhoto::Download() {
    constexpr double firstRetryDelay = 2, maxRetryDelay = 32;
    auto& loader = app.Get<RemoteImageLoader>();
    std::shared_ptr<Bitmap> photo = co_await loader.Load(url);
    for (double retryDelay = firstRetryDelay; !photo && retryDelay <= maxRetryDelay;
         retryDelay *= 2) {
        co_await Seconds(app.loop, retryDelay);
        photo = co_await loader.Load(url);
    }
    isLoading = false;
    if (!photo) co_return app.log.LogError("cannot download the photo " + fileName);
    app.Get<Canvas>().pictures.Add(url, std::move(*photo));
    picture.Set(url);
}

std::shared_ptr<SharedPhoto> PhotoCache::Get(const std::string& fileName, ImageType type) {
    std::weak_ptr<SharedPhoto>& cached = photos[{fileName, type}];
    if (const auto photo = cached.lock()) return photo;
    const auto photo = std::make_shared<SharedPhoto>(app, fileName, type);
    cached = photo;
    std::erase_if(photos, [](const auto& entry) { return entry.second.expired(); });
    return photo;
}
