#include "game/ui/view/UiServices.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/KeyboardAvoidance.h"
#include "game/ui/view/PhotoCache.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/ScreenFeedback.h"

void AddUiServices(App& app) {
    app.Provide<Touch>(app);
    app.Provide<UiKit>(app);
    app.Provide<Screens>(app);
    app.Provide<KeyboardAvoidance>(app);
    app.Provide<PhotoCache>(app);
    auto& screen = app.Provide<MessageDisplay, ScreenFeedback>(app);
    app.Get<Canvas>().unsupportedCharactersRejected.Listen(
        app, [&screen] { screen.Toast("有些字这里显示不出来……"); });
}
