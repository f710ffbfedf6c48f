#include "game/welcome/view/WelcomeChangeLook.h"

#include "game/kit/view/PlaySFX.h"
#include "game/welcome/view/ChangeLook.h"

WelcomeChangeLook::WelcomeChangeLook(Object& object) : WelcomeStep(object) {
    constexpr int female = 2, longHair = 4;
    if (app.Get<WelcomeScene>().gender == female) app.Get<Data>().me->avatar.hair = longHair;

    rect.Add<Image>("loginBackground");
    const float top = ui.getiPhoneXTop(), bar = ui.getTabbarHeight();
    const float height = ui.screenHeight - top - ui.getiPhoneXBottom() - bar;
    Rect& holder = page.AddChild("holder");
    holder.setTransform(page.size.x, height, 0, top);
    holder.Add<ChangeLook>();
    AddButton("就是这样", (height + ui.Dp(1)) / ui.unit, [this] { app.loop.Run(*this, Submit()); });
}

Task<> WelcomeChangeLook::Submit() {
    PlaySFX(app, "confirm");
    Task<bool> asked = Succeeds(app.Get<Api>().WelcomeAvatar(app.Get<Data>().me->avatar),
                                "调整外观失败，请重试。");
    if (co_await asked) Next();
}
