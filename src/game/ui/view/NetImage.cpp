#include "game/ui/view/NetImage.h"

#include <deque>

#include "engine/screen/canvas/Pictures.h"
#include "game/ui/view/PhotoCache.h"

namespace {

// Keeps the latest photos of a page in memory until the page closes. A row that scrolls back into
// view can then show its photo immediately.
class PagePhotoCache : public Component {
public:
    using Component::Component;

    void Add(const std::shared_ptr<SharedPhoto>& photo) {
        constexpr std::size_t maxPhotos = 100;
        std::erase(photos, photo);
        photos.push_back(photo);
        if (photos.size() > maxPhotos) photos.pop_front();
    }

private:
    // the most recently shown photo is the last one
    std::deque<std::shared_ptr<SharedPhoto>> photos;
};

class NetImage : public Component {
public:
    using Component::Component;

    void Show(Image& image, std::shared_ptr<SharedPhoto> next) {
        photo = std::move(next);
        photoHandlerOwner.emplace();
        if (!photo) return void(image.picture = "empty");
        photo->picture.Watch(*photoHandlerOwner,
                             [&image](const std::string& now) { image.picture = now; });
        photo->Load();
    }

private:
    struct PhotoHandlerOwner : WeakRefTarget {};
    std::shared_ptr<SharedPhoto> photo;
    // Owner of the handler for changes of `photo`. A new photo gets a new owner: this destroys the
    // old one, which removes the handler for the old photo.
    std::optional<PhotoHandlerOwner> photoHandlerOwner;
};

}  // namespace

template <class C>
static C& FindOrAddComponent(Object& object) {
    C* existing = object.Find<C>();
    return existing ? *existing : object.Add<C>();
}

// Returns the page that contains the element: a child of the scene's canvas, such as a screen, a
// dialog, or the home screen with all its tabs.
static Object& FindPageThatContains(Rect& rect) {
    Rect* page = &rect;
    while (page->parent && page->parent->parent) page = page->parent;
    return page->object;
}

void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type) {
    auto& netImage = FindOrAddComponent<NetImage>(image.object);
    if (fileName.empty()) return netImage.Show(image, nullptr);
    const std::shared_ptr<SharedPhoto> photo = image.app.Get<PhotoCache>().Get(fileName, type);
    FindOrAddComponent<PagePhotoCache>(FindPageThatContains(image.rect)).Add(photo);
    netImage.Show(image, photo);
}

std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes) {
    constexpr int side = 1024;
    // Limits the memory that an image from the network can use.
    constexpr std::size_t maxPixels = 4 * side * side;
    auto photo =
        std::make_shared<Bitmap>(DecodePicture(std::as_bytes(std::span(bytes)), side, maxPixels));
    return photo->pixels.empty() ? nullptr : photo;
}
