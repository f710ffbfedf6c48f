#include "game/store/view/Buying.h"

#include "game/account/PlayerScreen.h"
#include "game/data/Data.h"
#include "game/kit/view/AlertConfirm.h"
#include "game/start/Mini.h"
#include "game/store/PayService.h"
#include "game/store/view/MoonDust.h"

void Buy(App& app, const IapProduct& product, int guildId) {
    auto& pay = app.Get<PayService>();
    if (const auto channel = pay.ContainerChannel()) {
        if (!app.Get<Mini>().IsLiveMode()) return pay.Buy(product, *channel, guildId);
        ShowAlert(app, "直播模式暂不支持购买，<br>在手机端上购买后重启试试！");
        return;
    }
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    const auto by = [&app, &product, guildId](PaymentChannel channel) {
        return [&app, &product, guildId, channel] {
            app.Get<PayService>().Buy(product, channel, guildId);
        };
    };
    alert.stringContent = "选择支付方式";
    alert.stringButton = "微信支付";
    alert.OnClick = by(PaymentChannel::Wechat);
    alert.stringButtonVice = "支付宝支付";
    alert.OnClickVice = by(PaymentChannel::Alipay);
    alert.showCloseButton = true;
}

void AskToBuy(App& app, const std::string& question, const Price& price,
              std::function<void()> buy) {
    auto& alert = ShowAlert(app, question);
    alert.stringButton = RichTextOf(price);
    alert.OnClick = [&app, price, buy = std::move(buy)] {
        if (CanPay(app, price)) buy();
    };
}

bool CanPay(App& app, const Price& price) {
    const StructUser& me = *app.Get<Data>().me;
    const bool isStar = price.type == MoneyType::Star;
    if ((isStar ? me.star : me.moon) >= price.amount) return true;
    if (isStar)
        ToastPlayer(app, "<sprite name=\"star\">星尘不够……");
    else
        Open<MoonDust>(app, "MoonDust");
    return false;
}

void AddDiscount(Rect& button, const std::string& priceBefore) {
    Rect& old = button.AddChild("Discount").Place(5, 4, 1, 0.3f);
    old.takesTouch = false;
    old.Add<Label>("￥" + priceBefore,
                   button.app.Get<UiKit>().Font(10, UiKit::white, Align::Centre));
    old.AddChild("line").Place(3.4f, 0.16f, 0.8f, 2).Add<Image>("", UiKit::white);
}
