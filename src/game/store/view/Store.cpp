#include "game/store/view/Store.h"

#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/store/ChestRules.h"
#include "game/store/PayService.h"
#include "game/store/view/AlertLegendWishSelector.h"
#include "game/store/view/Buying.h"
#include "game/store/view/CountDown.h"
#include "game/store/view/StoreCell.h"
#include "game/store/view/StoreCellMoonDream.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

namespace {

struct StoreSection {
    TypeStore type;
    const char* title;
    float height;         // layout units
    int cells;            // number of offers in the grid; 0 for moon chests, which have no grid
    std::string content;  // note below the title; may be empty
    std::string (*getRulesText)(const App& app);
};
const StoreSection sections[] = {
    {TypeStore::PROMO, "限时特惠", 27.5f, 3, "",
     [](const App&) -> std::string { return "<color=#FFA867>传说武器</color> 不加入限时特惠"; }},
    {TypeStore::STARDREAM, "星尘宝箱", 43.5f, 6, "每天凌晨 6 点刷新",
     [](const App& app) { return GetStarChestRulesText(GetMyLevel(app)); }},
    {TypeStore::MOONDREAM, "月尘宝箱", 36.5f, 0, "",
     [](const App&) { return GetMoonChestRulesText(); }},
    {TypeStore::MOON, "月尘", 40, 6, "", nullptr},
    {TypeStore::STAR, "星尘", 24, 3, "", nullptr},
    {TypeStore::GEMCASE, "宝石宝箱", 27.5f, 3,
     "每天最多开启 " + std::to_string(maxGemCasesPerDay) + " 次",
     [](const App&) { return GetGemCaseRulesText(); }},
};
constexpr float sectionGap = 1;

// Where players cannot buy moon dust, its section contains a text instead of the packs.
bool HasOffers(const App& app, const StoreSection& section) {
    return section.type != TypeStore::MOON || HasPaymentService(app.Get<Data>());
}

float GetHeight(const App& app, const StoreSection& section) {
    constexpr float heightWithText = 13.5f;
    return HasOffers(app, section) ? section.height : heightWithText;
}

class StoreHolder : public Component {  // a section of the store: its title and its offers
public:
    StoreHolder(Object& object, const StoreSection& section);

private:
    void AddInfoButton();
    void AddCountDown();
    void AddStoreCells();
    void AddMoonChest();
    Label& AddStoreDescription(float height);

    const UiKit& ui;
    const StoreSection& section;
    Rect& sectionCard;
};

StoreHolder::StoreHolder(Object& object, const StoreSection& section)
    : Component(object), ui(app.Get<UiKit>()), section(section), sectionCard(GetOrAddRect(object)) {
    ui.Card(sectionCard).ninePatchCornerSize = ui.Dp(1.5f);
    sectionCard.AddChild("title")
        .Place(25, 4, 9, 2)
        .Add<Label>(section.title, ui.Font(18, UiKit::title, Align::Centre, true));
    if (section.getRulesText) AddInfoButton();
    if (!section.content.empty()) AddStoreDescription(3).text = section.content;
    if (section.type == TypeStore::PROMO) AddCountDown();
    if (!HasOffers(app, section))
        AddStoreDescription(6).text = moonDustNotSoldText;
    else
        section.cells > 0 ? AddStoreCells() : AddMoonChest();
}

void StoreHolder::AddInfoButton() {
    Rect& info = sectionCard.AddChild("Info").Place(4, 4, 26.5f, 2);
    info.Add<Image>("info56");
    OneClickRx(info, [this] {
        PlaySFX(app, "tap");
        ShowAlert(app, section.getRulesText(app), section.title);
    });
}

// Adds a countdown to the end of the game day, when the offers change.
void StoreHolder::AddCountDown() {
    Label& text = AddStoreDescription(3);
    auto& account = app.Get<Data>().account;
    const auto end = [](const StructDream& dream) { return dream.timeStamp + secondsPerDay; };
    auto& left = text.object.Add<CountDown>(end(account.Get().dream));
    account.Watch(left, &StructMe::dream,
                  [=, &left](const StructDream& dream) { left.endTime = end(dream); });
}

Label& StoreHolder::AddStoreDescription(float height) {
    auto& content = sectionCard.AddChild("content")
                        .Place(43, height, 0, 6)
                        .Add<Label>("", ui.Font(13, UiKit::black, Align::Centre));
    content.spacing = {ui.Dp(0.7f), ui.Dp(0.7f)};
    return content;
}

void StoreHolder::AddStoreCells() {
    constexpr int columns = 3;
    const float top = sectionCard.object.Child("content") ? 10.5f : 7;
    for (int i = 0; i < section.cells; ++i)
        sectionCard.AddChild("StoreCell")
            .Place(12.25f, 15, 2 + 13.25f * float(i % columns), top + 16 * float(i / columns))
            .Add<StoreCell>(section.type, i);
}

// Adds the moon chest, with a text about its guaranteed items.
void StoreHolder::AddMoonChest() {
    Label& guaranteeText = AddStoreDescription(6);
    app.Get<Data>().account.Watch(guaranteeText, &StructMe::dream,
                                  [&guaranteeText](const StructDream& dream) {
                                      guaranteeText.text = GetMoonChestGuaranteeText(dream);
                                  });
    OneClickRx(guaranteeText.rect, [this, &guaranteeText](const TouchEvent& touch) {
        if (guaranteeText.FindLinkAt(touch.position).empty()) return;
        PlaySFX(app, "tap");
        Open<AlertLegendWishSelector>(app, "AlertLegendWishSelector");
    });
    sectionCard.AddChild("StoreCellMoonChest").Place(39, 21, 2, 13.5f).Add<StoreCellMoonDream>();
}

}  // namespace

Store::Store(Object& page) : Component(page), scroll(page.Add<ScrollView>()) {
    const UiKit& ui = app.Get<UiKit>();
    float top = sectionGap;
    for (const StoreSection& section : sections) {
        const float height = GetHeight(app, section);
        Rect& sectionCard = scroll.content.AddChild("StoreHolder");
        sectionCard.setTransform(ui.Dp(43), ui.Dp(height), ui.Dp(2) + ui.xPad(), ui.Dp(top));
        sectionCard.Add<StoreHolder>(section);
        top += height + sectionGap;
    }
    scroll.content.size = {ui.screenWidth, std::max(ui.Dp(top), scroll.rect.size.y)};
}

void Store::ScrollToSection(TypeStore type) {
    float top = 0;
    for (const StoreSection& section : sections) {
        if (section.type == type) break;
        top += GetHeight(app, section) + sectionGap;
    }
    scroll.scrollVelocity = 0;
    scroll.SetOffset(std::min(app.Get<UiKit>().Dp(top), scroll.GetMaxScrollOffset()));
}
