#include "game/photos/view/Gallery.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/photos/RemoteImageLoader.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/Screen.h"

static constexpr float largest = 3, byDoubleTap = 2;
// If the player pulls a photo down by at least this fraction of the screen's width, the gallery
// closes.
static constexpr float shareToQuit = 0.1f;

Gallery::Gallery(Object& object, std::vector<Photo> shown, int current)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object)),
      background(rect.Add<Image>("", Color(0, 0, 0, 0))),
      photos(std::move(shown)),
      current(current),
      width(ui.screenWidth),
      pitch(ui.screenWidth + ui.Dp(2)),
      tap(1, ui.Dp(1)),
      doubleTap(2, ui.Dp(3)) {
    PlaySFX(app, "photo");
    rect.setTransform(width, ui.screenHeight, 0, 0);
    rect.onClick = [] {};
    rect.onDown = [this] { app.loop.Stop(closeTimer); };  // may be the second tap of a double tap
    rect.onDragStart = [] {};
    AddPages();
    AddGestures();
    AnimateOpen();
    app.loop.Run(*this, LoadLargeImages());
}

void Gallery::OnDestroy() {
    for (const Page& page : pages)
        if (!page.largeName.empty()) app.Get<Canvas>().pictures.Remove(page.largeName);
}

void Gallery::AddPages() {
    for (const Photo& photo : photos) {
        Rect& image = rect.AddChild("GalleryImageHolder");
        image.anchor = image.pivot = glm::vec2(0.5f);
        image.size = glm::vec2(width);
        LoadUrlAndInto(image.Add<Image>(), photo.name, ImageType::s256Square);
        pages.push_back({&image});
    }
    UpdatePages();
}

void Gallery::UpdatePages() {
    for (int i = 0; i < std::ssize(pages); ++i) {
        Rect& image = *pages[i].image;
        const bool isCurrent = i == current;
        image.position = {float(i - current) * pitch - offset, 0};
        if (isCurrent) image.position += view.middle;
        image.scale = glm::vec2(isCurrent ? view.scale : 1);
    }
}

// Moves and scales an image from one box on the screen to another. Used to open and close the
// gallery.
static void AnimateBetween(Rect& image, const Box& from, const Box& to,
                           std::function<void()> then) {
    const auto place = [&image](glm::vec4 box) {
        image.position = {box.x, box.y};
        image.size = {box.z, box.w};
    };
    const glm::vec2 middle = image.parent->ScreenBox().Middle();
    const glm::vec4 start(from.Middle() - middle, from.Size());
    place(start);
    Change<glm::vec4>(image.app.loop, image, start, glm::vec4(to.Middle() - middle, to.Size()), 0.3,
                      place, std::move(then));
}

void Gallery::AnimateOpen() {
    const glm::vec2 middle = rect.ScreenBox().Middle();
    AnimateBetween(*pages[current].image, photos[current].thumbnail,
                   {middle - width / 2, middle + width / 2},
                   // Taps close the gallery only from now on: otherwise a double tap on the
                   // thumbnail would open and close it.
                   [this] { app.Get<Touch>().Add(tap); });
    Change<float>(app.loop, *this, 0, 1, 0.3, [this](float alpha) { background.color.a = alpha; });
}

void Gallery::DestroyGallery() {
    if (std::exchange(isClosing, true)) return;
    layer.Release();
    for (const Loop::TweenId tween : {pageTween, viewTween, closeTimer}) app.loop.Stop(tween);
    Rect& image = *pages[current].image;
    const Box shown = image.ScreenBox();
    image.scale = glm::vec2(1);
    AnimateBetween(image, shown, photos[current].thumbnail, [this] { object.Destroy(); });
    Change<float>(app.loop, *this, background.color.a, 0, 0.3,
                  [this](float alpha) { background.color.a = alpha; });
}

// Loads the large image of the current page first, then those of the next and the previous page.
Task<> Gallery::LoadLargeImages() {
    for (const int number : {current, current + 1, current - 1}) co_await LoadLargeImage(number);
}

Task<> Gallery::LoadLargeImage(int number) {
    if (number < 0 || number >= std::ssize(pages)) co_return;
    Page& page = pages[number];
    if (std::exchange(page.isLargeAskedFor, true)) co_return;
    const std::string url =
        app.Get<Cos>().GetUrl(photos[number].name + ".JPG", ImageType::l1024Square);
    const std::shared_ptr<Bitmap> photo = co_await app.Get<RemoteImageLoader>().Load(url);
    if (!photo) co_return;
    page.largeName = "gallery/" + photos[number].name;
    app.Get<Canvas>().pictures.Put(page.largeName, *photo);
    page.image->Add<Image>(page.largeName);
}

void Gallery::AddGestures() {
    layer.Take([this] { DestroyGallery(); });
    app.Get<Screens>().allClosed.Listen(*this, [this] { DestroyGallery(); });
    pan.moved.Listen(*this, [this] { Pan(); });
    pan.completed.Listen(*this, [this] { EndPan(); });
    pinch.moved.Listen(*this, [this](float times, glm::vec2 middle, glm::vec2 moved) {
        if (!layer.IsTop()) return;
        app.loop.Stop(closeTimer);
        view = Zoomed(times, middle);
        view.middle += moved;
        UpdatePages();
    });
    pinch.completed.Listen(*this, [this] { GlideTo(view); });
    tap.tapped.Listen(*this, [this](glm::vec2) {
        app.loop.Stop(closeTimer);  // the second tap of a double tap also arrives here
        if (layer.IsTop()) closeTimer = app.loop.Delay(*this, 0.3, [this] { DestroyGallery(); });
    });
    doubleTap.tapped.Listen(*this, [this](glm::vec2 at) {
        if (!layer.IsTop()) return;
        app.loop.Stop(closeTimer);
        GlideTo(Zoomed((view.scale == 1 ? byDoubleTap : 1) / view.scale, at));
    });
    for (Gesture* gesture : std::initializer_list<Gesture*>{&pan, &pinch, &doubleTap})
        app.Get<Touch>().Add(*gesture);
}

// Returns the view after zooming by `factor`, with the point under the fingers kept in place.
Gallery::View Gallery::Zoomed(float times, glm::vec2 around) const {
    const float scale = std::max(view.scale * times, 0.3f);
    const glm::vec2 point = around - rect.ScreenBox().Middle();
    return {point + (view.middle - point) * (scale / view.scale), scale};
}

void Gallery::GlideTo(View next) {
    const float scale = glm::clamp(next.scale, 1.0f, largest);
    const glm::vec2 screen(width, ui.screenHeight);
    const glm::vec2 room = glm::max((width * scale - screen) / 2.0f, 0.0f);
    const glm::vec2 middle = glm::clamp(next.middle * (scale / next.scale), -room, room);
    app.loop.Stop(viewTween);
    viewTween = Change<glm::vec3>(app.loop, *this, glm::vec3(view.middle, view.scale),
                                  glm::vec3(middle, scale), 0.2, [this](glm::vec3 now) {
                                      view = {now, now.z};
                                      UpdatePages();
                                  });
}

float Gallery::Overscroll() const {
    const float room = width * (view.scale - 1) / 2;
    return view.middle.x - glm::clamp(view.middle.x, -room, room);
}

void Gallery::Pan() {
    if (!layer.IsTop()) return;
    app.loop.Stop(closeTimer);
    app.loop.Stop(pageTween);
    app.loop.Stop(viewTween);
    if (mode == PanMode::Undecided) {
        const glm::vec2 way = pan.deltaTranslation;
        const bool isDown = way.y < 0 && -way.y > std::abs(way.x);
        mode = view.scale > 1 ? PanMode::Moving : isDown ? PanMode::Quitting : PanMode::Paging;
        panStart = app.loop.clock.realTime;
        distance = {};
    }
    distance += pan.deltaTranslation;
    if (mode == PanMode::Paging) offset -= pan.deltaTranslation.x;
    if (mode == PanMode::Moving) view.middle += pan.deltaTranslation;
    if (mode == PanMode::Quitting) {
        const float left = glm::clamp(1 + distance.y / ui.screenHeight, 0.3f, 1.0f);
        view = {distance, left};
        background.color.a = left;
    }
    UpdatePages();
}

void Gallery::EndPan() {
    const PanMode ended = std::exchange(mode, PanMode::Undecided);
    if (!layer.IsTop() || ended == PanMode::Undecided) return;
    if (pan.HasFailed()) {  // a second finger touches the screen: this becomes a pinch
        background.color.a = 1;
        return ScrollAndSelect(current);
    }
    if (ended == PanMode::Paging) {
        const double seconds = std::max(app.loop.clock.realTime - panStart, shortestFlick);
        const bool isFlick = std::abs(distance.x) / seconds > width / 2;
        const bool isHalf = std::abs(offset) > pitch / 2;
        return ScrollAndSelect(isFlick || isHalf ? current + (distance.x < 0 ? 1 : -1) : current);
    }
    if (ended == PanMode::Quitting) {
        if (-distance.y >= shareToQuit * width) return DestroyGallery();
        background.color.a = 1;
    }
    const float beyond = Overscroll();
    if (ended == PanMode::Moving && std::abs(beyond) > ui.Dp(3))
        return ScrollAndSelect(current + (beyond < 0 ? 1 : -1));
    GlideTo(view);
}

void Gallery::ScrollAndSelect(int number) {
    const bool isThere = number >= 0 && number < std::ssize(pages);
    if (!isThere) number = current;
    if (number != current) {
        offset -= float(number - current) * pitch;
        current = number;
        view = {};
        app.loop.Run(*this, LoadLargeImages());
    }
    GlideTo(view);
    pageTween = Change<float>(app.loop, *this, offset, 0, 0.2, [this](float now) {
        offset = now;
        UpdatePages();
    });
}
