#include "game/store/view/Buying.h"

#include "game/kit/view/AlertConfirm.h"
#include "game/store/PayService.h"

void Buy(App& app, const IapProduct& product, int guildId) {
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

void AddDiscount(Rect& button, const std::string& priceBefore) {
    Rect& old = button.AddChild("Discount").Place(5, 4, 1, 0.3f);
    old.takesTouch = false;
    old.Add<Label>("￥" + priceBefore,
                   button.app.Get<UiKit>().Font(10, UiKit::white, Align::Centre));
    old.AddChild("line").Place(3.4f, 0.16f, 0.8f, 2).Add<Image>("", UiKit::white);
}
