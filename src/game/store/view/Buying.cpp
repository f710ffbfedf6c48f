#include "game/store/view/Buying.h"

#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/platform/Mini.h"
#include "game/store/PayService.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/TextOutline.h"

void Buy(App& app, const IapProduct& product, int guildId) {
    if (!HasPaymentService(app.Get<Data>())) return ToastPlayer(app, "这里暂不支持购买……");
    auto& pay = app.Get<PayService>();
    if (const auto channel = pay.GetMiniGamePaymentChannel()) {
        if (!app.Get<Mini>().IsLiveMode()) return pay.Buy(product, *channel, guildId);
        ShowAlert(app, "直播模式暂不支持购买，<br>在手机端上购买后重启试试！");
        return;
    }
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    const auto buyWith = [&app, &product, guildId](PaymentChannel channel) {
        return [&app, &product, guildId, channel] {
            app.Get<PayService>().Buy(product, channel, guildId);
        };
    };
    alert.stringContent = "选择支付方式";
    alert.stringButton = "微信支付";
    alert.OnClick = buyWith(PaymentChannel::Wechat);
    alert.stringButtonVice = "支付宝支付";
    alert.OnClickVice = buyWith(PaymentChannel::Alipay);
    alert.showCloseButton = true;
}

void AskToBuy(App& app, const std::string& question, const Price& price,
              std::function<void()> buy) {
    auto& alert = ShowAlert(app, question);
    alert.stringButton = GetPriceText(price);
    alert.OnClick = [&app, price, buy = std::move(buy)] {
        if (CheckCanPay(app, price)) buy();
    };
}

bool CheckCanPay(App& app, const Price& price) {
    const StructUser& me = *app.Get<Data>().me;
    const bool isStar = price.type == MoneyType::Star;
    if ((isStar ? me.star : me.moon) >= price.amount) return true;
    if (isStar)
        ToastPlayer(app, notEnoughStarText);
    else
        OpenMoonDustOffers(app);
    return false;
}

void AddStruckThroughPrice(Rect& place, const std::string& price, Color textColor, Color line) {
    const auto& ui = place.app.Get<UiKit>();
    const glm::vec2 size = place.size;
    place.acceptsTouches = false;
    place.AddChild("line")
        .setTransform(size.x * 0.8f, ui.Dp(0.25f), size.x * 0.1f, size.y / 2 - ui.Dp(0.05f))
        .Add<Image>("", line);
    place.AddChild("price")
        .setTransform(size.x, size.y, 0, 0)
        .Add<Label>(price, ui.Font(13, textColor, Align::Centre, true))
        .shrinksToFit = true;
}

std::string GetDiscountButtonText(const IapProduct& product) {
    return "            ￥" + std::to_string(product.amount / 100);
}

void AddDiscountTag(Rect& button, const std::string& priceBefore) {
    constexpr float margin = 0.4f;  // on both sides of the former price, in layout units
    const float textWidth = button.object.Find<Label>()->GetTextSize(INFINITY).x,
                textLeft = (button.size.x - textWidth) / 2 / button.app.Get<UiKit>().unit;
    AddStruckThroughPrice(button.AddChild("Discount").Place(4.6f, 4, textLeft - margin, 0.3f),
                          "￥" + priceBefore, UiKit::white, Darken(UiKit::blue));
}
