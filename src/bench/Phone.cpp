#include "bench/Phone.h"

#include <epoxy/gl.h>

#include "bench/Bars.h"
#include "engine/core/Share.h"

Phone::Phone()
    : window(app.Provide<Window>(app, Window::Settings{.offscreen = true})),
      assets(app.Provide<AssetGroups>(ShareFolder() / "AssetBundles", false, app.log)) {
    assets.InitDependenceTextureAndFont();
    assets.InitDependence();
}

double Phone::PictureTime(const std::function<void()>& draw) {
    constexpr int frames = 60;
    const double time = BestTime([&] {
        for (int frame = 0; frame < frames; ++frame) {
            app.Frame();
            draw();
            glFinish();
        }
    });
    return time / frames;
}
