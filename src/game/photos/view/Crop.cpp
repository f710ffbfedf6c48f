#include "game/photos/view/Crop.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Touch.h"
#include "game/account/MessageDisplay.h"
#include "game/photos/Cos.h"
#include "game/photos/view/ImportPhoto.h"

static constexpr float frameSideUnits = 42.75f;
static constexpr int maxPhotoSide = 1024;
// position of the photo in the profile; the game server ignores it and uses the first free one
static constexpr int position = 6;
static constexpr const char* sourceImageName = "photoToCrop";

Crop::Crop(Object& object, Bitmap original)
    : Screen(object),
      sourceImage(std::move(original)),
      frame(sourceImage.size, std::floor(ui.Dp(frameSideUnits))),
      dragGesture(2, 1),
      doubleTap(2, ui.Dp(3)) {
    isEasyToBeBack = false;
    titleType = TitleType::BUTTON;
    titleContent = "上传";
    onBackNotEasy.Listen(*this, [this] { HideAnim(); });
    onButton.Listen(*this, [this] {
        if (!isUploading) app.loop.Run(*this, Upload());
    });
    app.Get<Canvas>().pictures.Add(sourceImageName, sourceImage);
}

void Crop::OnDestroy() {
    Screen::OnDestroy();
    app.Get<Canvas>().pictures.Remove(sourceImageName);
}

void Crop::Start() {
    Screen::Start();
    // Use the full width of the screen, so that the dark areas around the crop frame reach its
    // edges on wide screens, too.
    holder.setTransform(ui.screenWidth, holder.size.y, 2 * ui.lineHeight, ui.getiPhoneXTop());
    const float side = std::floor(ui.Dp(frameSideUnits));
    const glm::vec2 corner = glm::floor((holder.size - side) / 2.0f);
    image = &holder.AddChild("image");
    image->Add<Image>(sourceImageName);
    DarkenAroundCropFrame(corner);
    border = &holder.AddChild("border").setTransform(side, side, corner.x, corner.y);
    auto& edge = border->Add<Image>("", Color(0));
    edge.outlineWidth = ui.Dp(0.25f);
    UpdateCropImage();
    AddGestures();
}

void Crop::DarkenAroundCropFrame(glm::vec2 corner) {
    const float side = std::floor(ui.Dp(frameSideUnits)), width = holder.size.x,
                height = holder.size.y;
    const float topInset = std::ceil(ui.getiPhoneXTop());
    const auto cover = [this](const char* name, float wide, float high, float x, float y) {
        holder.AddChild(name).setTransform(wide, high, x, y).Add<Image>("", Color(0, 0, 0, 0.5f));
    };
    cover("coverTop", width, corner.y + topInset, 0, -topInset);
    cover("coverBottom", width, height - corner.y - side, 0, corner.y + side);
    cover("coverLeft", corner.x, side, 0, corner.y);
    cover("coverRight", width - corner.x - side, side, corner.x + side, corner.y);
}

glm::vec2 Crop::ToCropFramePosition(glm::vec2 screenPosition) const {
    return screenPosition - border->GetScreenBox().Middle();
}

void Crop::AddGestures() {
    const auto canEdit = [this] { return IsTopmost() && !isUploading; };
    dragGesture.moved.Listen(*this, [this, canEdit] {
        if (!canEdit()) return;
        app.loop.Stop(cropMoveTween);
        frame.Move(dragGesture.deltaTranslation);
        UpdateCropImage();
    });
    dragGesture.completed.Listen(*this, [this] { AnimateCropTo(frame); });
    pinch.moved.Listen(*this, [this, canEdit](float factor, glm::vec2 middle, glm::vec2 moved) {
        if (!canEdit()) return;
        app.loop.Stop(cropMoveTween);
        frame.Move(moved);
        frame.Zoom(factor, ToCropFramePosition(middle));
        UpdateCropImage();
    });
    pinch.completed.Listen(*this, [this] { AnimateCropTo(frame); });
    doubleTap.tapped.Listen(*this, [this, canEdit](glm::vec2 tapPosition) {
        if (!canEdit()) return;
        const float newScale = frame.scale == 1 ? CropFrame::maxScale : 1;
        CropFrame next = frame;
        next.Zoom(newScale / frame.scale, ToCropFramePosition(tapPosition));
        AnimateCropTo(next);
    });
    auto& touch = app.Get<Touch>();
    touch.Add(dragGesture);
    touch.Add(pinch);
    touch.Add(doubleTap);
}

void Crop::UpdateCropImage() {
    image->size = frame.DisplaySize();
    image->anchor = image->pivot = glm::vec2(0.5f);
    image->position = frame.middle;
}

void Crop::AnimateCropTo(CropFrame target) {
    target.ClampCropFrame();
    app.loop.Stop(cropMoveTween);
    cropMoveTween =
        AnimateValue<glm::vec3>(app.loop, *this, glm::vec3(frame.middle, frame.scale),
                                glm::vec3(target.middle, target.scale), 0.2, [this](glm::vec3 now) {
                                    frame.middle = now;
                                    frame.scale = now.z;
                                    UpdateCropImage();
                                });
}

std::string Crop::EncodeCroppedImage() const {
    CropFrame clampedFrame = frame;
    clampedFrame.ClampCropFrame();
    const auto [topLeft, size] = clampedFrame.GetCropRegion();
    Bitmap croppedImage(size);
    for (int y = 0; y < size.y; ++y)
        std::copy_n(
            &sourceImage.pixels[std::size_t(topLeft.y + y) * sourceImage.size.x + topLeft.x],
            size.x, &croppedImage.pixels[std::size_t(y) * size.x]);
    return EncodeJpeg(size.y > maxPhotoSide ? ShrinkBitmap(croppedImage, glm::ivec2(maxPhotoSide))
                                            : croppedImage);
}

Task<> Crop::Upload() {
    const LoadingOverlay overlay(app);
    isUploading = true;
    co_await NextFrame(app.loop);  // draws the loading overlay before the slow encoding starts
    if (!onCosUploadedSuccess) {
        const bool isUploaded = co_await UploadProfilePhoto(app, EncodeCroppedImage(), position);
        co_return isUploaded ? HideAnim() : OnPhotoUploadFailed();
    }
    const std::string name = co_await app.Get<Cos>().UploadPhoto(EncodeCroppedImage());
    if (name.empty()) co_return OnPhotoUploadFailed();
    onCosUploadedSuccess(name);
    HideAnim();
}

// Keeps the screen open, so that the player can try again.
void Crop::OnPhotoUploadFailed() {
    isUploading = false;
    ToastPlayer(app, "照片没有传上去，请重试。");
}
