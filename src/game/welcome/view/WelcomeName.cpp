#include "game/welcome/view/WelcomeName.h"

#include "game/account/Account.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/SensitiveWords.h"
#include "game/kit/view/PlaySFX.h"
#include "game/profile/Changes.h"

WelcomeName::WelcomeName(Object& object)
    : WelcomeStep(object), name((AddCard(26), AddField("fieldName", "昵称", 12, 16))) {
    AddTitle("大家怎么称呼你？");
    AddButton("就叫这个", 20, [this] { OnButton(); });
    name.returned.Listen(*this, [this] { OnButton(); });
}

void WelcomeName::OnButton() {
    const std::string nickname = name.Text();
    const std::string fault = FaultOfName("昵称", nickname, app.Get<SensitiveWords>());
    if (!fault.empty()) return app.Get<PlayerScreen>().Toast(fault);
    PlaySFX(app, "confirm");
    name.Blur();
    app.loop.Run(*this, Submit(nickname));
}

Task<> WelcomeName::Submit(std::string nickname) {
    if (co_await Succeeds(app.Get<Account>().Do<WelcomeNameRequest>(nickname),
                          "内容提交失败，请重试。"))
        Next();
}
