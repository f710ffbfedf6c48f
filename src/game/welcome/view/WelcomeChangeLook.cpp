#include "game/welcome/view/WelcomeChangeLook.h"

#include "game/account/Account.h"
#include "game/kit/view/PlaySFX.h"
#include "game/profile/Changes.h"
#include "game/welcome/view/ChangeLook.h"

WelcomeChangeLook::WelcomeChangeLook(Object& object)
    : WelcomeStep(object), avatar(app.Get<Data>().me->avatar) {
    constexpr int female = 2, longHair = 4;
    if (app.Get<Data>().account.Get().profile.gender == female) avatar.hair = longHair;

    rect.Add<Image>("loginBackground");
    const float top = ui.getiPhoneXTop(), bar = ui.getTabbarHeight();
    const float height = ui.screenHeight - top - ui.getiPhoneXBottom() - bar;
    Rect& holder = page.AddChild("holder");
    holder.setTransform(page.size.x, height, 0, top);
    holder.Add<ChangeLook>(avatar);
    AddButton("就是这样", (height + ui.Dp(1)) / ui.unit, [this] { app.loop.Run(*this, Submit()); });
}

Task<> WelcomeChangeLook::Submit() {
    PlaySFX(app, "confirm");
    const auto& [hair, hairColor, eye, eyeColor, skinColor] = avatar;
    if (co_await Succeeds(
            app.Get<Account>().Do<WelcomeAvatarRequest>(hair, hairColor, eye, eyeColor, skinColor),
            "调整外观失败，请重试。"))
        Next();
}
