#include "game/photos/view/Gallery.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Touch.h"
#include "game/photos/RemoteImageLoader.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/Screen.h"

static constexpr float maxScale = 3, doubleTapScale = 2;
// If the player pulls a photo down by at least this fraction of the screen's width, the gallery
// closes.
static constexpr float closeDragFraction = 0.1f;

Gallery::Gallery(Object& object, std::vector<Photo> shownPhotos, int current)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object)),
      background(rect.Add<Image>("", Color(0, 0, 0, 0))),
      photos(std::move(shownPhotos)),
      current(current),
      width(ui.screenWidth),
      pageDistance(ui.screenWidth + ui.Dp(2)),
      tap(1, ui.Dp(1)),
      doubleTap(2, ui.Dp(3)) {
    PlaySFX(app, "photo");
    rect.setTransform(width, ui.screenHeight, 0, 0);
    rect.onClick = [] {};
    // this may be the second tap of a double tap: the first one must not close the gallery
    rect.onDown = [this] { app.loop.Stop(galleryCloseTimer); };
    rect.onDragStart = [] {};
    AddPhotoPages();
    AddGestures();
    AnimateOpen();
    app.loop.Run(*this, LoadLargeImages());
}

void Gallery::OnDestroy() {
    for (const PhotoPage& page : pages)
        if (!page.largeImageName.empty()) app.Get<Canvas>().pictures.Remove(page.largeImageName);
}

void Gallery::AddPhotoPages() {
    for (const Photo& photo : photos) {
        Rect& image = rect.AddChild("GalleryImageHolder");
        image.anchor = image.pivot = glm::vec2(0.5f);
        image.size = glm::vec2(width);
        LoadUrlAndInto(image.Add<Image>(), photo.name, ImageType::s256Square);
        pages.push_back({&image});
    }
    UpdatePhotoPages();
}

void Gallery::UpdatePhotoPages() {
    for (int i = 0; i < std::ssize(pages); ++i) {
        Rect& image = *pages[i].image;
        const bool isCurrent = i == current;
        image.position = {float(i - current) * pageDistance - offset, 0};
        if (isCurrent) image.position += view.imageOffset;
        image.scale = glm::vec2(isCurrent ? view.scale : 1);
    }
}

static void AnimateImageBetween(Rect& image, const Box& from, const Box& to,
                                std::function<void()> onFinished) {
    const auto setBox = [&image](glm::vec4 box) {
        image.position = {box.x, box.y};
        image.size = {box.z, box.w};
    };
    const glm::vec2 middle = image.parent->GetScreenBox().Middle();
    const glm::vec4 start(from.Middle() - middle, from.Size());
    setBox(start);
    AnimateValue<glm::vec4>(image.app.loop, image, start,
                            glm::vec4(to.Middle() - middle, to.Size()), 0.3, setBox,
                            std::move(onFinished));
}

void Gallery::AnimateOpen() {
    const glm::vec2 middle = rect.GetScreenBox().Middle();
    AnimateImageBetween(*pages[current].image, photos[current].thumbnailBox,
                        {middle - width / 2, middle + width / 2},
                        // Taps close the gallery only from now on: otherwise a double tap on the
                        // thumbnail would open and close it. The second tap of a double tap also
                        // counts as a tap, so `doubleTap` comes last and stops the timer.
                        [this] {
                            app.Get<Touch>().Add(tap);
                            app.Get<Touch>().Add(doubleTap);
                        });
    AnimateValue<float>(app.loop, *this, 0, 1, 0.3,
                        [this](float alpha) { background.color.a = alpha; });
}

void Gallery::DestroyGallery() {
    if (std::exchange(isClosing, true)) return;
    layer.Close();
    for (const Loop::TweenId tween : {pageSlideTween, photoZoomTween, galleryCloseTimer})
        app.loop.Stop(tween);
    Rect& image = *pages[current].image;
    const Box currentBox = image.GetScreenBox();
    image.scale = glm::vec2(1);
    AnimateImageBetween(image, currentBox, photos[current].thumbnailBox,
                        [this] { object.Destroy(); });
    AnimateValue<float>(app.loop, *this, background.color.a, 0, 0.3,
                        [this](float alpha) { background.color.a = alpha; });
}

Task<> Gallery::LoadLargeImages() {
    for (const int pageIndex : {current, current + 1, current - 1})
        co_await LoadLargeImage(pageIndex);
}

Task<> Gallery::LoadLargeImage(int pageIndex) {
    if (pageIndex < 0 || pageIndex >= std::ssize(pages)) co_return;
    PhotoPage& page = pages[pageIndex];
    if (std::exchange(page.isLargeImageRequested, true)) co_return;
    const std::string url =
        app.Get<Cos>().GetUrl(photos[pageIndex].name + ".JPG", ImageType::l1024Square);
    const std::shared_ptr<Bitmap> photo = co_await app.Get<RemoteImageLoader>().Load(url);
    if (!photo) co_return;
    page.largeImageName = "gallery/" + photos[pageIndex].name;
    app.Get<Canvas>().pictures.Add(page.largeImageName, *photo);
    page.image->Add<Image>(page.largeImageName);
}

void Gallery::AddGestures() {
    layer.Open([this] { DestroyGallery(); });
    app.Get<Screens>().allScreensClosed.Listen(*this, [this] { DestroyGallery(); });
    pan.moved.Listen(*this, [this] { OnGalleryPanned(); });
    pan.completed.Listen(*this, [this] { OnPanCompleted(); });
    pinch.moved.Listen(*this, [this](float factor, glm::vec2 middle, glm::vec2 moved) {
        if (!layer.IsTopmost()) return;
        app.loop.Stop(galleryCloseTimer);
        view = GetZoomedView(factor, middle);
        view.imageOffset += moved;
        UpdatePhotoPages();
    });
    pinch.completed.Listen(*this, [this] { AnimateViewTo(view); });
    tap.tapped.Listen(*this, [this](glm::vec2) {
        app.loop.Stop(galleryCloseTimer);
        if (layer.IsTopmost())
            galleryCloseTimer = app.loop.Delay(*this, 0.3, [this] { DestroyGallery(); });
    });
    doubleTap.tapped.Listen(*this, [this](glm::vec2 tapPosition) {
        if (!layer.IsTopmost()) return;
        app.loop.Stop(galleryCloseTimer);
        AnimateViewTo(
            GetZoomedView((view.scale == 1 ? doubleTapScale : 1) / view.scale, tapPosition));
    });
    for (Gesture* gesture : std::initializer_list<Gesture*>{&pan, &pinch, &doubleTap})
        app.Get<Touch>().Add(*gesture);
}

// Returns the view after zooming by `factor`, with the point under the fingers kept in place.
Gallery::View Gallery::GetZoomedView(float factor, glm::vec2 fixedPoint) const {
    const float scale = std::max(view.scale * factor, 0.3f);
    const glm::vec2 point = fixedPoint - rect.GetScreenBox().Middle();
    return {point + (view.imageOffset - point) * (scale / view.scale), scale};
}

void Gallery::AnimateViewTo(View target) {
    const float scale = glm::clamp(target.scale, 1.0f, maxScale);
    const glm::vec2 screen(width, ui.screenHeight);
    const glm::vec2 maxDistance = glm::max((width * scale - screen) / 2.0f, 0.0f);
    const glm::vec2 middle =
        glm::clamp(target.imageOffset * (scale / target.scale), -maxDistance, maxDistance);
    app.loop.Stop(photoZoomTween);
    photoZoomTween =
        AnimateValue<glm::vec3>(app.loop, *this, glm::vec3(view.imageOffset, view.scale),
                                glm::vec3(middle, scale), 0.2, [this](glm::vec3 now) {
                                    view = {now, now.z};
                                    UpdatePhotoPages();
                                });
}

float Gallery::GetOverscroll() const {
    const float maxDistance = width * (view.scale - 1) / 2;
    return view.imageOffset.x - glm::clamp(view.imageOffset.x, -maxDistance, maxDistance);
}

void Gallery::OnGalleryPanned() {
    if (!layer.IsTopmost()) return;
    app.loop.Stop(galleryCloseTimer);
    app.loop.Stop(pageSlideTween);
    app.loop.Stop(photoZoomTween);
    if (mode == PanMode::UndecidedPan) {
        const glm::vec2 movement = pan.deltaTranslation;
        const bool isDown = movement.y < 0 && -movement.y > std::abs(movement.x);
        mode = view.scale > 1 ? PanMode::MovingPhoto : isDown ? PanMode::Closing : PanMode::Paging;
        panStartTime = app.loop.clock.realTime;
        distance = {};
    }
    distance += pan.deltaTranslation;
    if (mode == PanMode::Paging) offset -= pan.deltaTranslation.x;
    if (mode == PanMode::MovingPhoto) view.imageOffset += pan.deltaTranslation;
    if (mode == PanMode::Closing) {
        const float photoScale = glm::clamp(1 + distance.y / ui.screenHeight, 0.3f, 1.0f);
        view = {distance, photoScale};
        background.color.a = photoScale;
    }
    UpdatePhotoPages();
}

void Gallery::OnPanCompleted() {
    const PanMode endedMode = std::exchange(mode, PanMode::UndecidedPan);
    if (!layer.IsTopmost() || endedMode == PanMode::UndecidedPan) return;
    if (pan.HasGestureFailed()) {  // a second finger touches the screen: this becomes a pinch
        background.color.a = 1;
        return ScrollAndSelect(current);
    }
    if (endedMode == PanMode::Paging) {
        const double seconds = std::max(app.loop.clock.realTime - panStartTime, minFlickSeconds);
        const bool isFlick = std::abs(distance.x) / seconds > width / 2;
        const bool isPastHalf = std::abs(offset) > pageDistance / 2;
        return ScrollAndSelect(isFlick || isPastHalf ? current + (distance.x < 0 ? 1 : -1)
                                                     : current);
    }
    if (endedMode == PanMode::Closing) {
        if (-distance.y >= closeDragFraction * width) return DestroyGallery();
        background.color.a = 1;
    }
    const float overscroll = GetOverscroll();
    if (endedMode == PanMode::MovingPhoto && std::abs(overscroll) > ui.Dp(3))
        return ScrollAndSelect(current + (overscroll < 0 ? 1 : -1));
    AnimateViewTo(view);
}

void Gallery::ScrollAndSelect(int pageIndex) {
    const bool exists = pageIndex >= 0 && pageIndex < std::ssize(pages);
    if (!exists) pageIndex = current;
    if (pageIndex != current) {
        offset -= float(pageIndex - current) * pageDistance;
        current = pageIndex;
        view = {};
        app.loop.Run(*this, LoadLargeImages());
    }
    AnimateViewTo(view);
    pageSlideTween = AnimateValue<float>(app.loop, *this, offset, 0, 0.2, [this](float now) {
        offset = now;
        UpdatePhotoPages();
    });
}
