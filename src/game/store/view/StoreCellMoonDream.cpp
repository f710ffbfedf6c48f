#include "game/store/view/StoreCellMoonDream.h"

#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"
#include "game/store/view/Gacha.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/RedTag.h"
#include "game/ui/view/TextOutline.h"

static Price GetPrice(const StructDream& dream, bool isOneTime) {
    return {MoneyType::Moon, GetMoonChestPrice(isOneTime, dream.moonChest0).moon};
}

StoreCellMoonDream::StoreCellMoonDream(Object& object)
    : Component(object), ui(app.Get<UiKit>()), cell(GetOrAddRect(object)) {
    cell.Add<Image>("", UiKit::purpleLight).cornerRadius = ui.Dp(1);
    cell.AddChild("image").Place(39, 12, 0, 0).Add<Image>("moonChest");
    AddButton(true, 2);
    AddButton(false, 20);
    AddTicketCountLabel();
}

void StoreCellMoonDream::AddButton(bool isOneTime, float left) {
    Rect& button = cell.AddChild(isOneTime ? "Text1" : "Text10").Place(17, 7, left, 12);
    auto& text = ui.Button(button, "", ButtonType::None);
    const Color color = isOneTime ? UiKit::purple : UiKit::orange;
    button.object.Find<UiButton>()->Background()->color = color;
    AddOutline(text, color);
    text.shrinksToFit = false;
    text.spacing = {ui.Dp(0.3f), ui.Dp(0.3f)};
    app.Get<Data>().account.Watch(
        text, &StructMe::dream, [&text, isOneTime](const StructDream& dream) {
            text.text = std::string("<size=92%>开启 ") + (isOneTime ? "1" : "10") +
                        " 次</size><br>" + GetPriceText(GetPrice(dream, isOneTime));
        });
    OnTap(button, [this, isOneTime] { Buy(isOneTime); });
}

void StoreCellMoonDream::AddTicketCountLabel() {
    Label& tickets = AddRedTag(cell.AddChild("note"));
    app.Get<Data>().account.Watch(tickets, &StructMe::dream, [&tickets](const StructDream& dream) {
        const int ticketCount = dream.moonChest0;
        tickets.rect.Place(ticketCount < 100 ? 3 : 4, 2.5f, 21.5f, 2).SetVisible(ticketCount > 0);
        tickets.text = std::to_string(ticketCount);
    });
}

void StoreCellMoonDream::Buy(bool isOneTime) {
    constexpr int one = 0, ten = 3;
    const auto open = [this, isOneTime] {
        ShowGacha(app, GachaType::MOONCHEST, isOneTime ? one : ten);
    };
    const Price price = GetPrice(app.Get<Data>().account.Get().dream, isOneTime);
    if (price.amount == 0) return open();
    AskToBuy(app, "确定购买月尘宝箱吗？", price, open);
}
