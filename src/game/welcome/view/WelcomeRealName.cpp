#include "game/welcome/view/WelcomeRealName.h"

#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/requests/AccountRequests.h"
#include "game/kit/view/ActionSheet.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/Reach.h"
#include "game/profile/Changes.h"
#include "game/start/Sdks.h"
#include "game/welcome/WelcomeRules.h"

WelcomeRealName::WelcomeRealName(Object& object)
    : WelcomeStep(object),
      name((AddCard(35), AddField("fieldName", "真实姓名", 12, 80))),
      number(AddField("fieldNumber", "身份证", 18, 80)) {
    name.takesAllLetters = true;
    AddTitle("实名认证");
    AddContent("按国家规定核验，姓名和号码不会保存", 9);
    AddButton("提交", 26, [this] { OnButton(); });
    Rect& quit = page.AddChild("buttonQuit");
    quit.setTransform(ui.Dp(20), ui.Dp(3), (page.size.x - ui.Dp(20)) / 2,
                      ui.Dp(32) + ui.getiPhoneXTop());
    quit.Add<Label>("切换账号", ui.Font(13, UiKit::blue, Align::Centre));
    quit.onClick = [this] { OfferOtherAccount(); };
    Reach(quit);
    for (TextField* field : {&name, &number}) field->returned.Listen(*this, [this] { OnButton(); });
}

void WelcomeRealName::Blur() {
    name.Blur();
    number.Blur();
}

void WelcomeRealName::OfferOtherAccount() {
    PlaySFX(app, "tap");
    Blur();
    Open<ActionSheet>(app, "ActionSheet").actions = {{"切换账号", [&app = app] { Logout(app); }}};
}

void WelcomeRealName::OnButton() {
    PlaySFX(app, "confirm");
    Check();
}

void WelcomeRealName::Check() {
    std::string id = number.Text();
    if (id.ends_with('x')) id.back() = 'X';
    const std::string_view fault = FaultOfRealName(name.Text(), id);
    if (!fault.empty()) return app.Get<PlayerScreen>().Toast(fault);
    Blur();
    app.loop.Run(*this, Submit(std::move(id)));
}

Task<> WelcomeRealName::Submit(std::string id) {
    auto& screen = app.Get<PlayerScreen>();
    screen.ShowLoading("加载中");
    const Outcome<> outcome =
        co_await app.Get<Account>().Do<WelcomeRealNameRequest>(name.Text(), id);
    screen.HideLoading();
    if (!outcome) co_return Refuse(outcome);

    name.SetText("");
    number.SetText("");
    Next();
}

void WelcomeRealName::Refuse(const Outcome<>& outcome) {
    auto& screen = app.Get<PlayerScreen>();
    if (outcome.ending == Ending::NoAnswer) return screen.Toast(noNetwork);
    if (outcome.message != "IsMinor") return screen.Toast(RealNameRefusal(outcome.message));
    auto& alert = ShowAlert(
        app,
        "为严格落实防沉迷政策，防止未成年人沉迷网络游戏，本游戏禁止 18 周岁以下未成年人进入，"
        "敬请谅解。",
        "温馨提示");
    alert.arg = 2;
}
