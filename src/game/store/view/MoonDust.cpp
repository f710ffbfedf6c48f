#include "game/store/view/MoonDust.h"

#include "game/data/Data.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/store/Prices.h"
#include "game/store/view/Buying.h"

void MoonDust::Start() {
    Open(40);
    AddTitle("月尘", 2.5f);
    for (int index = 0; index < StructDream::packs; ++index) AddPack(index);
}

void MoonDust::AddPack(int index) {
    constexpr int columns = 3;
    const auto column = float(index % columns), row = float(index / columns);
    Rect& pack = holder.AddChild("StoreCell").Place(12.25f, 15, 2 + 13.25f * column, 7 + 16 * row);
    auto& picture = pack.AddChild("image").Place(12.25f, 11, 0, 0).Add<Image>();
    picture.radius = ui.Dp(1);
    auto& amount = pack.AddChild("amount")
                       .Place(12.25f, 2.2f, 0, 8.6f)
                       .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    amount.outline = ui.Dp(0.25f);  // it may lie on the picture
    amount.outlineColor = UiKit::white;
    Rect& price = pack.AddChild("price").Place(10.25f, 3.5f, 1, 11.4f);
    ui.Button(price, ShowPrice(listCNY[index]), ButtonType::Blue, 13);
    price.takesTouch = false;
    Rect& note = pack.AddChild("note").Place(6, 2.5f, 6.75f, -0.5f);
    note.Add<Image>("", UiKit::red).radius = note.size.y / 2;
    note.Add<Label>("双倍", ui.Font(12, UiKit::white, Align::Centre, true));
    note.takesTouch = false;
    app.Get<Data>().dream.Watch(pack, [=, &picture, &amount, &note](const StructDream& dream) {
        const bool isDouble = !dream.HasPurchaseDouble(index);
        picture.picture = "Moon" + std::to_string(index) + (isDouble ? "Double" : "");
        amount.text = std::to_string((isDouble ? listMoonDustDouble : listMoonDust)[index]);
        note.Show(isDouble);
    });
    OneClickRx(pack, [this, index] {
        PlaySFX(app, "tap");
        Buy(app, *GetMoonDustIapProductByIndex(index));
    });
}
