#include "game/store/view/GiftScreen.h"

#include <ctime>

#include "engine/core/WorldTime.h"
#include "game/data/GameDay.h"
#include "game/data/GuildRules.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/Screen.h"
#include "game/kit/view/TagValue.h"
#include "game/store/Chests.h"
#include "game/store/view/AlertSeasonCard.h"
#include "game/store/view/Buying.h"
#include "game/store/view/Gacha.h"

namespace {

constexpr int days = 14;
constexpr float firstRow = 41.5f, rowHeight = 14.5f;  // units

class GiftScreen : public Screen {
public:
    explicit GiftScreen(Object& object);
    void Start() override;

private:
    struct Gift {
        Image* picture = nullptr;
        Label* text = nullptr;
        Rect* lock = nullptr;
    };

    void AddHeader(Rect& content);
    void AddNames(Rect& content);
    void AddDay(Rect& content, int day);
    Gift AddGift(Rect& content, int day, bool isFree);
    void Refresh();
    void ShowToday(const Gift& gift, const std::string& picture, std::int64_t lastTaken,
                   bool isOpen);
    void Take(int day, bool isFree);

    std::int64_t Now() const { return app.Get<WorldTime>().Now(); }
    bool HasCard() const { return Now() < data.dream.Get().card; }
    std::tm DateOf(int day) const;

    Data& data;
    Gift card, free;  // today's
    Label* description = nullptr;
};

GiftScreen::GiftScreen(Object& object) : Screen(object), data(app.Get<Data>()) {
    titleContent = "每日礼物";
    showMore = true;
    moreContent = "info56";
    onMore.Listen(*this, [this] { ShowAlert(app, "每天凌晨 6 点刷新"); });
}

void GiftScreen::Start() {
    Screen::Start();
    auto& scroll = holder.AddChild("GiftTVC")
                       .setTransform(ui.screenWidthPad(), holder.size.y, ui.xPad(), 0)
                       .Add<ScrollView>();
    Rect& content = scroll.content;
    content.size = {ui.screenWidthPad(), ui.Dp(firstRow + days * rowHeight + 2.5f)};
    AddHeader(content);
    AddNames(content);
    for (int day = 0; day < days; ++day) AddDay(content, day);
    data.dream.Watch(*this, [this](const StructDream&) { Refresh(); });
}

// --- what the season card brings

void GiftScreen::AddHeader(Rect& content) {
    Rect& header = content.AddChild("GiftHeader").Place(43, 30, 2, 1);
    ui.Card(header).corner = ui.Dp(1.5f);
    header.AddChild("title")
        .Place(20, 3, 3, 2.5f)
        .Add<Label>("闪耀季卡", ui.Font(18, UiKit::title, Align::Left, true));
    description = &header.AddChild("description").Place(20, 2.5f, 3, 6).Add<Label>("", ui.Font(13));
    Rect& buy = header.AddChild("buy").Place(15, 5, 25, 3);
    ui.Button(buy, "      ￥68");
    AddDiscount(buy, "650");
    header.AddChild("TagValue").Add<TagValue>().Show("955%\n超值", 39, -1);
    header.AddChild("pictures").Place(6, 16.5f, 3, 11).Add<Image>("AlertSeasonCard");
    float top = 11;
    for (const char* right : seasonCardRights) {
        header.AddChild("rights").Place(31, 3.3f, 10, top).Add<Label>(right, ui.Font(15));
        top += 3.3f;
    }
    OneClickRx(header, [this] { Buy(app, *GetIapProductById(idSeasonCard)); });
    buy.takesTouch = false;
}

void GiftScreen::AddNames(Rect& content) {
    const auto add = [&](float left, const std::string& name, const std::string& more) {
        content.AddChild("nav")
            .Place(17, 3, left, 33)
            .Add<Label>(name, ui.Font(15, UiKit::blue, Align::Centre, true));
        content.AddChild("nav")
            .Place(19, 2.5f, left - 1, 36)
            .Add<Label>(more, ui.Font(13, UiKit::black, Align::Centre));
    };
    add(9, "季卡礼物", "开通季卡解锁");
    add(27, "免费礼物", "每周二送月尘宝箱");
}

// --- the days

std::tm GiftScreen::DateOf(int day) const {
    const std::time_t noon = TimeStampToStartOfDay(Now()) + 6 * 3600 + day * 86400;
    std::tm date{};
    localtime_r(&noon, &date);
    return date;
}

void GiftScreen::AddDay(Rect& content, int day) {
    static constexpr const char* months[] = {"一月", "二月", "三月", "四月", "五月",   "六月",
                                             "七月", "八月", "九月", "十月", "十一月", "十二月"};
    const float top = firstRow + rowHeight * float(day);
    const std::tm date = DateOf(day);
    if (day + 1 < days)
        content.AddChild("line")
            .setTransform(2 * ui.lineHeight, ui.Dp(rowHeight), ui.Dp(4.5f), ui.Dp(top + 6))
            .Add<Image>("", UiKit::blue);
    Rect& bubble = content.AddChild("day").Place(4, 4, 2.5f, top + 4);
    bubble.Add<Image>("", day == 0 ? UiKit::blue : UiKit::blueLightDeep).radius = ui.Dp(2);
    bubble.Add<Label>((date.tm_mday < 10 ? "0" : "") + std::to_string(date.tm_mday),
                      ui.Font(13, day == 0 ? UiKit::white : UiKit::blue, Align::Centre, true));
    if (day == 0 || date.tm_mday == 1)
        content.AddChild("month")
            .Place(8, 2.5f, 0.5f, top + 1)
            .Add<Label>(months[date.tm_mon], ui.Font(13, UiKit::blue, Align::Centre));
    const Gift ofCard = AddGift(content, day, false), ofAll = AddGift(content, day, true);
    if (day > 0) return;
    card = ofCard;
    free = ofAll;
}

static const char* FreePicture(const std::tm& date) {
    return date.tm_wday == dayOfMoonGift ? "giftMoon" : "giftStar";
}

GiftScreen::Gift GiftScreen::AddGift(Rect& content, int day, bool isFree) {
    const float top = firstRow + rowHeight * float(day);
    Rect& place =
        content.AddChild(isFree ? "Free" : "Card").Place(17, 11, isFree ? 27 : 9, top + 1);
    Gift gift;
    gift.picture = &place.Add<Image>(isFree ? FreePicture(DateOf(day)) : "giftMoon");
    gift.text = &place.AddChild("text")
                     .Place(17, 3, 0, 7.3f)
                     .Add<Label>("", ui.Font(15, UiKit::title, Align::Centre, true));
    gift.lock = &place.AddChild("lock").Place(2.4f, 2.4f, 7.3f, 7.5f);
    gift.lock->Add<Image>("attribute/k18");
    OneClickRx(place, [=, this] { Take(day, isFree); });
    return gift;
}

void GiftScreen::Refresh() {
    const StructDream& dream = data.dream.Get();
    const auto left = int((dream.card - Now()) / 86400);
    description->text = HasCard() ? std::to_string(left) + " 天后到期" : "全澄屿最优惠";
    ShowToday(card, "giftMoon", dream.giftMoon, HasCard());
    ShowToday(free, FreePicture(DateOf(0)), dream.giftStar, true);
}

void GiftScreen::ShowToday(const Gift& gift, const std::string& picture, std::int64_t lastTaken,
                           bool isOpen) {
    const bool isTaken = !IsGiftNotClaimed(lastTaken, Now());
    gift.picture->picture = isOpen && isTaken ? "giftDone" : picture;
    gift.lock->Show(!isOpen);
    gift.text->text = !isOpen ? "" : isTaken ? "已领取" : "新！";
    gift.text->style.color = isTaken ? UiKit::no : UiKit::red;
}

void GiftScreen::Take(int day, bool isFree) {
    enum { OfCard, OfAll };
    PlaySFX(app, "tap");
    if (!isFree && !HasCard()) return ToastPlayer(app, "开通季卡来解锁吧！");
    if (day > 0) return ToastPlayer(app, "过阵子再来领！");
    const StructDream& dream = data.dream.Get();
    if (!IsGiftNotClaimed(isFree ? dream.giftStar : dream.giftMoon, Now()))
        return ToastPlayer(app, "已经领过了……");
    ShowGacha(app, GachaType::DAILYGIFT, isFree ? OfAll : OfCard);
}

}  // namespace

void OpenGifts(App& app) { Open<GiftScreen>(app, "VCGift").Show(); }
