#include "engine/screen/canvas/ScreenCapture.h"

#include <GLES3/gl3.h>

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Image.h"

static void ClearScreen(bool onlyAlpha) {
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 1);
    glColorMask(!onlyAlpha, !onlyAlpha, !onlyAlpha, true);
    glClear(GL_COLOR_BUFFER_BIT);
    glColorMask(true, true, true, true);
}

std::unique_ptr<RenderTarget> CaptureScreen(App& app) {
    auto& window = app.Get<Window>();
    window.MakeCurrent();
    auto picture = std::make_unique<RenderTarget>(window.size.Get(), 1);
    picture->BeginDrawing();
    ClearScreen(false);
    app.Get<Canvas>().Draw();
    ClearScreen(true);  // true: only makes all pixels opaque; their colours stay
    picture->FinishDrawing();
    return picture;
}

namespace {

// Keeps a picture of the screen until it has faded out.
class FadingScreenPicture : public Component {
public:
    FadingScreenPicture(Object& object, std::unique_ptr<RenderTarget> picture)
        : Component(object), picture(std::move(picture)) {}

private:
    const std::unique_ptr<RenderTarget> picture;
};

}  // namespace

void FadeOutCapture(App& app, std::unique_ptr<RenderTarget> picture, double seconds) {
    Rect& overlay = app.root.AddChild("lastPicture").Add<Rect>();
    overlay.acceptsTouches = false;
    overlay.Add<Image>().texture = picture->texture;
    overlay.Add<FadingScreenPicture>(std::move(picture));
    AnimateValue<float>(
        app.loop, overlay, 1, 0, seconds, [&overlay](float alpha) { overlay.alpha = alpha; },
        [&overlay] { overlay.object.Destroy(); });
}
