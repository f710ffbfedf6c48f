#include "game/kit/view/Kit.h"

#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/KeyboardRoom.h"
#include "game/kit/view/PlayerMessages.h"
#include "game/kit/view/Screen.h"

void ProvideKit(App& app) {
    app.Provide<Touch>(app);
    app.Provide<UiKit>(app);
    app.Provide<Screens>(app);
    app.Provide<KeyboardRoom>(app);
    app.Provide<PlayerScreen, PlayerMessages>(app);
}
