#include "game/ui/view/RunInScene.h"

#include "game/ui/view/UiKit.h"

void RunInScene(App& app, Task<> task) {
    if (const Rect* scene = app.Get<UiKit>().GetCanvas()) app.loop.Run(*scene, std::move(task));
}
