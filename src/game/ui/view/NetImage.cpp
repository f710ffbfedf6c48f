#include "game/ui/view/NetImage.h"

#include <deque>

#include "engine/screen/canvas/Pictures.h"
#include "game/ui/view/PhotoCache.h"

namespace {

// What a page has shown stays until it closes, so that a row that comes back has its photo at once.
class PagePhotos : public Component {
public:
    using Component::Component;

    void Keep(const std::shared_ptr<SharedPhoto>& photo) {
        constexpr std::size_t most = 100;
        std::erase(photos, photo);
        photos.push_back(photo);
        if (photos.size() > most) photos.pop_front();
    }

private:
    std::deque<std::shared_ptr<SharedPhoto>> photos;  // that were shown last at the end
};

class NetImage : public Component {
public:
    using Component::Component;

    void Show(Image& image, std::shared_ptr<SharedPhoto> next) {
        photo = std::move(next);
        watch.emplace();
        if (!photo) return void(image.picture = "empty");
        photo->picture.Watch(*watch, [&image](const std::string& now) { image.picture = now; });
        photo->Load();
    }

private:
    struct Watch : WeakRefTarget {};
    std::shared_ptr<SharedPhoto> photo;
    std::optional<Watch> watch;  // of this photo, and no longer of the one before
};

}  // namespace

template <class C>
static C& FindOrAdd(Object& object) {
    C* there = object.Find<C>();
    return there ? *there : object.Add<C>();
}

// What lies on the scene's canvas: a screen, a dialog, or all tabs of the home together.
static Object& PageOf(Rect& rect) {
    Rect* page = &rect;
    while (page->parent && page->parent->parent) page = page->parent;
    return page->object;
}

void LoadUrlAndInto(Image& image, const std::string& fileName, ImageType type) {
    auto& shown = FindOrAdd<NetImage>(image.object);
    if (fileName.empty()) return shown.Show(image, nullptr);
    const std::shared_ptr<SharedPhoto> photo = image.app.Get<PhotoCache>().Get(fileName, type);
    FindOrAdd<PagePhotos>(PageOf(image.rect)).Keep(photo);
    shown.Show(image, photo);
}

std::shared_ptr<Bitmap> DecodePhoto(std::string_view bytes) {
    constexpr int side = 1024;
    constexpr std::size_t most = 4 * side * side;  // whoever sends it, no phone is filled by it
    auto photo =
        std::make_shared<Bitmap>(DecodePicture(std::as_bytes(std::span(bytes)), side, most));
    return photo->pixels.empty() ? nullptr : photo;
}
