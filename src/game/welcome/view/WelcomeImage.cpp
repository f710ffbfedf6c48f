#include "game/welcome/view/WelcomeImage.h"

#include "game/welcome/view/ProfileEarthImages.h"

WelcomeImage::WelcomeImage(Object& object) : WelcomeStep(object) {
    AddCard(58);
    AddText("title", "让朋友认识你", 5, 18, UiKit::title);
    AddText("content", "放几张喜欢的照片吧，也可以以后再说", 10, 13, UiKit::black);
    Rect& grid = page.AddChild("imageHolder");
    grid.setTransform(ui.Dp(ProfileEarthImages::width), ui.Dp(ProfileEarthImages::height), ui.Dp(2),
                      ui.Dp(18) + ui.getiPhoneXTop());
    grid.Add<ProfileEarthImages>();
    AddButton("出发", 52.5f, [this] { app.loop.Run(*this, Submit()); });
}

Task<> WelcomeImage::Submit() {
    Task<bool> asked = Succeeds(app.Get<Api>().WelcomeImage(), "网络连接坏了……");
    if (co_await asked) Next();
}
