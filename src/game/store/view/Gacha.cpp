#include "game/store/view/Gacha.h"

#include "engine/core/Easing.h"
#include "engine/core/WallClock.h"
#include "engine/screen/canvas/GridLayout.h"
#include "engine/screen/canvas/ScrollView.h"
#include "engine/screen/canvas/Touch.h"
#include "engine/sound/Audio.h"
#include "game/data/DailyGifts.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GameDay.h"
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/MyAccount.h"
#include "game/data/Quality.h"
#include "game/data/Tables.h"
#include "game/store/Chests.h"
#include "game/store/UnseenItems.h"
#include "game/store/view/GachaCard.h"
#include "game/store/view/GachaChest.h"
#include "game/ui/view/AlertProgress.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlaySFX.h"

namespace {

class Gacha : public Component {
public:
    Gacha(Object& object, const ChestToOpen& chest);
    void Start() override { app.loop.Run(*this, RunChestAnimation()); }
    void Update() override;

private:
    Task<> RunChestAnimation();
    void Fade(float to, std::function<void()> then);
    Task<> ShowItemCards();
    void HandleTap();
    void AddSkipButton();
    void ShowLightRays(int quality);
    void ShowItemOverview();
    void AddItemCells(Rect& list);
    void AddItem(Rect& content, const LookItem& item);
    void ShowItemDetails(const LookItem& drawn);

    static constexpr int overviewColumnCount = 5;

    const UiKit& ui;
    const ChestToOpen chest;
    Rect& rect;  // covers the whole screen
    Rect& sky;   // rotating background
    GachaChest& chestView;
    Rect& lightRays;  // light behind epic and legendary items
    TouchLayer layer{app};
    GachaResult result;
    // The items to show: those from this chest, or unseen ones from earlier chests.
    std::vector<LookItem> itemsToShow;
    WeakRef<GachaCard> card;
    Rect* skip = nullptr;
    bool isScreenTapped = false, isAnimationSkipped = false;
    Loop::TweenId fadeTween = 0;
    float speed = 30;  // rotation of the sky in degrees per second
};

const char* GetChestModel(const App& app, const ChestToOpen& chest) {
    constexpr auto star = "DrawChestStar", moon = "DrawChestMoon";
    const int weekday = GetGameWeekday(app.Get<WallClock>().Now());
    switch (chest.type) {
        case GachaType::GEM:
            return "DrawChestGem";
        case GachaType::STARCHEST:
            return star;
        case GachaType::DAILYGIFT:
            return chest.index == FreeGift && weekday != moonGiftWeekday ? star : moon;
        case GachaType::GUILD_DAILY:
            return chest.index == FreeGift && weekday != guildMoonGiftWeekday ? star : moon;
        default:
            return moon;
    }
}

// Returns the model of the chest. If there are unseen items from an earlier chest, returns the
// latest model again.
std::string ChooseChestModel(const App& app, const ChestToOpen& chest) {
    const GPlayerPrefs::Value<std::string> latestModel{app.Get<GPlayerPrefs>(), ":LatestChest",
                                                       "DrawChestMoon"};
    if (LoadUnseenItems(app).empty()) latestModel.Set(GetChestModel(app, chest));
    return latestModel.Get();
}

Rect& AddFullSizeChild(Rect& rect, const char* name) {
    return rect.AddChild(name).setTransform(rect.size.x, rect.size.y, 0, 0);
}

Gacha::Gacha(Object& object, const ChestToOpen& chest)
    : Component(object),
      ui(app.Get<UiKit>()),
      chest(chest),
      rect(GetOrAddRect(object).setTransform(ui.screenWidth, ui.screenHeight, 0, 0)),
      sky(rect.AddChild("sky")),
      chestView(AddFullSizeChild(rect, "chest").Add<GachaChest>(ChooseChestModel(app, chest))),
      lightRays(rect.AddChild("rays")) {
    rect.alpha = 0;
    rect.onClick = [this] { HandleTap(); };
    // large enough to cover the screen at any rotation
    const float side = glm::length(rect.size) * 1.02f;
    sky.setTransform(side, side, (rect.size.x - side) / 2, (rect.size.y - side) / 2);
    sky.Add<Image>("gachaSky");
    const float raysSize = ui.Dp(74);
    lightRays.setTransform(raysSize, raysSize, (rect.size.x - raysSize) / 2,
                           (rect.size.y - raysSize) / 2);
    lightRays.Add<Image>("gachaRays");
    lightRays.acceptsTouches = false;
    lightRays.alpha = 0;
    layer.Open([this] { HandleTap(); }, false);
    app.Get<Audio>().PlayMedium("store", false, AssetGroups::UIType::ALL);
}

void Gacha::Update() {
    constexpr float finalSpeed = 6;
    speed += (finalSpeed - speed) * 0.03f;
    sky.rotation += speed * float(app.loop.clock.DeltaTime());
    lightRays.rotation -= 2 * speed * float(app.loop.clock.DeltaTime());
}

Task<> Gacha::RunChestAnimation() {
    // The chest stays closed for at least 0.6 seconds, even if the response arrives earlier.
    const double ready = app.loop.clock.time + 0.6;
    Fade(1, [this] { HideMainScene(app, true); });
    // If there are unseen items from earlier chests, only these are shown.
    if (LoadUnseenItems(app).empty())
        result = (co_await OpenChest(app, chest)).value_or(GachaResult{});
    itemsToShow = LoadUnseenItems(app);
    if (!itemsToShow.empty()) {
        co_await Until(app.loop, [=, this] { return app.loop.clock.time >= ready; });
        co_await chestView.Open(std::ranges::max(itemsToShow, {}, &LookItem::quality).quality);
        co_await ShowItemCards();
        ShowItemOverview();
        isScreenTapped = false;
        co_await Until(app.loop, [this] { return isScreenTapped; });
        RemoveSeenItems(app, itemsToShow.size());
    }
    HideMainScene(app, false);
    Fade(0, [this] { object.Destroy(); });
}

void Gacha::Fade(float to, std::function<void()> then) {
    app.loop.Stop(fadeTween);
    fadeTween = AnimateValue<float>(
        app.loop, *this, rect.alpha, to, 0.4, [this](float alpha) { rect.alpha = alpha; },
        std::move(then));
}

Task<> Gacha::ShowItemCards() {
    AddSkipButton();
    for (std::size_t i = 0; i < result.listDelta.size() && !isAnimationSkipped; ++i) {
        card = rect.AddChild("card").Add<GachaCard>(
            GachaCard::ItemFromChest{result.listDelta[i], result.fromItems[i], result.toItems[i]},
            chestView);
        ShowLightRays(result.listDelta[i].quality);
        isScreenTapped = false;
        co_await Until(app.loop,
                       [this] { return isAnimationSkipped || (isScreenTapped && card->IsDone()); });
        card->object.Destroy();
    }
    skip->object.Destroy();
    ShowLightRays(0);
}

void Gacha::ShowLightRays(int quality) {
    const float from = lightRays.alpha, to = quality > Quality::Epic    ? 0.9f
                                             : quality == Quality::Epic ? 0.5f
                                                                        : 0;
    if (to > 0) lightRays.object.Find<Image>()->color = UiKit::GetColorQuality(quality);
    AnimateValue<float>(app.loop, *this, from, to, 0.6,
                        [this](float alpha) { lightRays.alpha = alpha; });
}

void Gacha::HandleTap() {
    PlaySFX(app, "tap");
    if (card && !card->IsDone()) return card->SpeedUpCardAnimation();
    isScreenTapped = true;
}

void Gacha::AddSkipButton() {
    skip = &rect.AddChild("skip");
    skip->Place(10, 5, 35, 0).setXLeft(ui.Dp(35) + ui.xPad());
    skip->setYTop(ui.getiPhoneXTop() + ui.Dp(3));
    skip->Add<Label>("跳过", ui.Font(15, UiKit::white, Align::Right, true));
    skip->onClick = [this] {
        PlaySFX(app, "tap");
        isAnimationSkipped = true;
    };
}

// Returns the text about refunded dust for items at their highest level. Empty if there was no
// refund.
static std::string GetRefundText(const std::vector<LookItem>& drawn) {
    int star = 0, moon = 0;
    for (const LookItem& item : drawn) {
        star += item.star;
        moon += item.moon;
    }
    std::string text;
    if (moon > 0) text += " <sprite name=\"moon\">" + std::to_string(moon);
    if (star > 0) text += " <sprite name=\"star\">" + std::to_string(star);
    return text.empty() ? "" : "返还" + text;
}

void Gacha::ShowItemOverview() {
    // Ignore taps at first: the second tap of a double tap on "跳过" must not close the overview.
    OnBackdropClick(rect, [this] { HandleTap(); });
    const int rows = (int(itemsToShow.size()) + overviewColumnCount - 1) / overviewColumnCount;
    const std::string refund = GetRefundText(itemsToShow);
    const float list = std::min(8 * float(rows) - 1, 39.0f);
    const float buttonTop = 11 + list + (refund.empty() ? 0 : 5), height = buttonTop + 9;
    Rect& panel = rect.AddChild("overview")
                      .setTransform(ui.Dp(43), ui.Dp(height), ui.Dp(2) + ui.xPad(),
                                    (ui.screenHeight - ui.Dp(height)) / 2);
    ui.Card(panel).ninePatchCornerSize = ui.Dp(1.5f);
    panel.onClick = [] {};
    panel.AddChild("title")
        .Place(43, 3, 0, 4)
        .Add<Label>("获得了", ui.Font(18, UiKit::title, Align::Centre, true));
    AddItemCells(panel.AddChild("items").Place(41, list + 1, 1, 8.5f));
    if (!refund.empty())
        panel.AddChild("content")
            .Place(43, 3, 0, 11 + list)
            .Add<Label>(refund, ui.Font(15, UiKit::black, Align::Centre));
    Rect& button = panel.AddChild("button").Place(15, 5, 14, buttonTop);
    ui.Button(button, "收下");
    button.onClick = [this] {
        PlaySFX(app, "confirm");
        isScreenTapped = true;
    };
    AnimateValue<float>(
        app.loop, panel, 0.9f, 1, 0.2, [&panel](float scale) { panel.scale = glm::vec2(scale); },
        {}, EaseBack);
}

void Gacha::AddItemCells(Rect& list) {
    Rect& content = list.Add<ScrollView>().content;
    for (const LookItem& item : itemsToShow) AddItem(content, item);
    auto& grid =
        content.Add<GridLayout>(overviewColumnCount, glm::vec2(ui.Dp(7)), glm::vec2(ui.Dp(1)));
    const int emptyColumns =
        overviewColumnCount - std::min(int(itemsToShow.size()), overviewColumnCount);
    // Centre the items if they need only one row. The padding also makes space for the edges of the
    // cells, which the list would otherwise cut off.
    grid.padding = {ui.Dp(1 + 4 * float(emptyColumns)), ui.Dp(0.5f)};
    content.size = {ui.Dp(41), grid.ArrangeChildren()};
}

void Gacha::AddItem(Rect& content, const LookItem& item) {
    Rect& cell = content.AddChild("item");
    cell.size = glm::vec2(ui.Dp(7));
    const auto& tables = app.Get<Tables>();
    std::string picture;
    if (item.IsGem()) {
        if (const auto gem = ToGemFacade(tables, item, 1)) picture = gem->imageUri;
    } else {
        picture = GetImageUri(item);
    }
    ShowItemCell(cell, picture, item.quality, std::to_string(item.count));
    cell.onClick = [this, item] { ShowItemDetails(item); };
}

// Shows an alert about an item as the player has it now.
void Gacha::ShowItemDetails(const LookItem& drawn) {
    PlaySFX(app, "tap");
    if (!drawn.IsGem()) return (void)ShowLookItemInfoAlert(app, drawn);
    const auto& tables = app.Get<Tables>();
    const StructMe& me = app.Get<Data>().account.Get();
    const auto ownedGem = std::ranges::find(me.gems, drawn.id, &GemItem::gemId);
    const auto piece = ownedGem == me.gems.end() ? std::nullopt : ToLookItem(tables, *ownedGem);
    const auto gem = piece ? ToGemFacade(tables, *piece, me.itemScheme.scheme) : std::nullopt;
    if (gem) AlertProgressGem(app, *gem, *piece);
}

}  // namespace

void ShowGacha(App& app, GachaType type, int index, bool allOpen, int guildId) {
    Open<Gacha>(app, "Gacha", ChestToOpen{type, index, allOpen, guildId});
}

void ShowUnseenItems(App& app) { ShowGacha(app, GachaType::NONE, 0); }
