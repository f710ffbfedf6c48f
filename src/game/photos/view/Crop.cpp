#include "game/photos/view/Crop.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/photos/Cos.h"
#include "game/photos/view/ImportPhoto.h"

static constexpr float units = 42.75f;  // side of the frame in layout units
static constexpr int longestSide = 1024;
static constexpr int position = 6;  // the game server ignores it and uses the first free place
static constexpr const char* pictureName = "photoToCrop";

Crop::Crop(Object& object, Bitmap whole)
    : Screen(object),
      picture(std::move(whole)),
      frame(picture.size, std::floor(ui.Dp(units))),
      drag(2, 1),
      doubleTap(2, ui.Dp(3)) {
    isEasyToBeBack = false;
    titleType = TitleType::BUTTON;
    titleContent = "上传";
    onBackNotEasy.Listen(*this, [this] { HideAnim(); });
    onButton.Listen(*this, [this] {
        if (!isUploading) app.loop.Run(*this, Upload());
    });
    app.Get<Canvas>().pictures.Put(pictureName, picture);
}

void Crop::OnDestroy() {
    Screen::OnDestroy();
    app.Get<Canvas>().pictures.Remove(pictureName);
}

void Crop::Start() {
    Screen::Start();
    // Use the full width of the screen, so that the dark covers reach its edges on wide screens,
    // too.
    holder.setTransform(ui.screenWidth, holder.size.y, 2 * ui.lineHeight, ui.getiPhoneXTop());
    const float side = std::floor(ui.Dp(units));
    const glm::vec2 corner = glm::floor((holder.size - side) / 2.0f);
    image = &holder.AddChild("image");
    image->Add<Image>(pictureName);
    AddCovers(corner);
    border = &holder.AddChild("border").setTransform(side, side, corner.x, corner.y);
    auto& edge = border->Add<Image>("", Color(0));
    edge.outline = ui.Dp(0.25f);
    UpdateImage();
    AddGestures();
}

void Crop::AddCovers(glm::vec2 corner) {
    const float side = std::floor(ui.Dp(units)), width = holder.size.x, height = holder.size.y;
    const float above = std::ceil(ui.getiPhoneXTop());
    const auto cover = [this](const char* name, float wide, float high, float x, float y) {
        holder.AddChild(name).setTransform(wide, high, x, y).Add<Image>("", Color(0, 0, 0, 0.5f));
    };
    cover("coverTop", width, corner.y + above, 0, -above);
    cover("coverBottom", width, height - corner.y - side, 0, corner.y + side);
    cover("coverLeft", corner.x, side, 0, corner.y);
    cover("coverRight", width - corner.x - side, side, corner.x + side, corner.y);
}

glm::vec2 Crop::FromMiddle(glm::vec2 screen) const { return screen - border->ScreenBox().Middle(); }

void Crop::AddGestures() {
    const auto isFree = [this] { return IsTop() && !isUploading; };
    drag.moved.Listen(*this, [this, isFree] {
        if (!isFree()) return;
        app.loop.Stop(moveTween);
        frame.Move(drag.deltaTranslation);
        UpdateImage();
    });
    drag.completed.Listen(*this, [this] { GlideTo(frame); });
    pinch.moved.Listen(*this, [this, isFree](float times, glm::vec2 middle, glm::vec2 moved) {
        if (!isFree()) return;
        app.loop.Stop(moveTween);
        frame.Move(moved);
        frame.Zoom(times, FromMiddle(middle));
        UpdateImage();
    });
    pinch.completed.Listen(*this, [this] { GlideTo(frame); });
    doubleTap.tapped.Listen(*this, [this, isFree](glm::vec2 at) {
        if (!isFree()) return;
        const float wanted = frame.scale == 1 ? CropFrame::maxScale : 1;
        CropFrame next = frame;
        next.Zoom(wanted / frame.scale, FromMiddle(at));
        GlideTo(next);
    });
    auto& touch = app.Get<Touch>();
    touch.Add(drag);
    touch.Add(pinch);
    touch.Add(doubleTap);
}

void Crop::UpdateImage() {
    image->size = frame.DisplaySize();
    image->anchor = image->pivot = glm::vec2(0.5f);
    image->position = frame.middle;
}

void Crop::GlideTo(CropFrame next) {
    next.ClampToLimits();
    app.loop.Stop(moveTween);
    moveTween = Change<glm::vec3>(app.loop, *this, glm::vec3(frame.middle, frame.scale),
                                  glm::vec3(next.middle, next.scale), 0.2, [this](glm::vec3 now) {
                                      frame.middle = now;
                                      frame.scale = now.z;
                                      UpdateImage();
                                  });
}

std::string Crop::EncodeCropped() const {
    CropFrame settled = frame;
    settled.ClampToLimits();
    const auto [from, size] = settled.GetCropRegion();
    Bitmap cut(size);
    for (int y = 0; y < size.y; ++y)
        std::copy_n(&picture.pixels[std::size_t(from.y + y) * picture.size.x + from.x], size.x,
                    &cut.pixels[std::size_t(y) * size.x]);
    return EncodeJpeg(size.y > longestSide ? Shrink(cut, glm::ivec2(longestSide)) : cut);
}

Task<> Crop::Upload() {
    const LoadingOverlay veil(app);
    isUploading = true;
    co_await NextFrame(app.loop);  // draws the loading overlay before the slow encoding starts
    if (!onCosUploadedSuccess) {
        const bool isThere = co_await UploadProfilePhoto(app, EncodeCropped(), position);
        co_return isThere ? HideAnim() : Fail();
    }
    const std::string name = co_await app.Get<Cos>().PutPhoto(EncodeCropped());
    if (name.empty()) co_return Fail();
    onCosUploadedSuccess(name);
    HideAnim();
}

// Keeps the screen open, so that the player can try again.
void Crop::Fail() {
    isUploading = false;
    ToastPlayer(app, "照片没有传上去，请重试。");
}
