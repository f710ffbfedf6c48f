#include "engine/screen/canvas/ScreenCapture.h"

#include <GLES3/gl3.h>

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Image.h"

static void Fill(bool onlyAlpha) {
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0, 0, 0, 1);
    glColorMask(!onlyAlpha, !onlyAlpha, !onlyAlpha, true);
    glClear(GL_COLOR_BUFFER_BIT | (onlyAlpha ? 0 : GL_DEPTH_BUFFER_BIT));
    glColorMask(true, true, true, true);
}

std::unique_ptr<RenderTarget> CaptureScreen(App& app) {
    auto& window = app.Get<Window>();
    window.MakeCurrent();
    auto picture = std::make_unique<RenderTarget>(window.size.Get(), 1);
    picture->Begin();
    Fill(false);
    app.Get<Canvas>().Draw();
    Fill(true);  // make all pixels opaque
    picture->Finish();
    return picture;
}

namespace {

class LastPicture : public Component {
public:
    LastPicture(Object& object, std::unique_ptr<RenderTarget> picture)
        : Component(object), picture(std::move(picture)) {}

private:
    const std::unique_ptr<RenderTarget> picture;
};

}  // namespace

void FadeOutOverlay(App& app, std::unique_ptr<RenderTarget> picture, double seconds) {
    Rect& screen = app.root.AddChild("lastPicture").Add<Rect>();
    screen.takesTouch = false;
    screen.Add<Image>().texture = picture->texture;
    screen.Add<LastPicture>(std::move(picture));
    Change<float>(
        app.loop, screen, 1, 0, seconds, [&screen](float alpha) { screen.alpha = alpha; },
        [&screen] { screen.object.Destroy(); });
}
