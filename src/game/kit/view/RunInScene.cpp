#include "game/kit/view/RunInScene.h"

#include "game/kit/view/UiKit.h"

void RunInScene(App& app, Task<> work) {
    if (const Rect* scene = app.Get<UiKit>().GetCanvas()) app.loop.Run(*scene, std::move(work));
}
