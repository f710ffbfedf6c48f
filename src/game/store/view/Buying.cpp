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
