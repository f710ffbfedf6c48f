#include "game/welcome/view/WelcomeImage.h"

#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/requests/AccountRequests.h"
#include "game/kit/view/PlaySFX.h"
#include "game/profile/Changes.h"
#include "game/welcome/view/ProfileEarthImages.h"

WelcomeImage::WelcomeImage(Object& object) : WelcomeStep(object) {
    AddCard(58);
    AddTitle("让朋友认识你");
    AddContent("放几张喜欢的照片吧，\n以后再放也来得及", 10);
    Rect& grid = page.AddChild("imageHolder");
    grid.setTransform(ui.Dp(ProfileEarthImages::width), ui.Dp(ProfileEarthImages::height), ui.Dp(2),
                      ui.Dp(20) + ui.getiPhoneXTop());
    grid.Add<ProfileEarthImages>();
    AddButton("出发", 52.5f, [this] { app.loop.Run(*this, Submit()); });
}

Task<> WelcomeImage::Submit() {
    PlaySFX(app, "confirm");
    if (co_await Succeeds(app.Get<Account>().Do<WelcomeImageRequest>(), noNetwork)) Next();
}
