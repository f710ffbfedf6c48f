#include "game/kit/view/Kit.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/KeyboardRoom.h"
#include "game/kit/view/Photos.h"
#include "game/kit/view/PlayerMessages.h"
#include "game/kit/view/Screen.h"

void ProvideKit(App& app) {
    app.Provide<Touch>(app);
    app.Provide<UiKit>(app);
    app.Provide<Screens>(app);
    app.Provide<KeyboardAvoidance>(app);
    app.Provide<PhotoCache>(app);
    auto& screen = app.Provide<MessageDisplay, ScreenFeedback>(app);
    app.Get<Canvas>().lettersRefused.Listen(app,
                                            [&screen] { screen.Toast("有些字这里显示不出来……"); });
}
