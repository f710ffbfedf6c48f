#include "game/home/view/OfferStrip.h"

#include "engine/core/WallClock.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GameDay.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/store/ChestRules.h"
#include "game/store/view/Alert4SevenDays.h"
#include "game/store/view/AlertSeasonCard.h"
#include "game/store/view/Buying.h"
#include "game/store/view/CountDown.h"
#include "game/store/view/CumulativeRecharge.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TagValue.h"

OfferStrip::OfferStrip(Object& object)
    : Component(object), ui(app.Get<UiKit>()), data(app.Get<Data>()), rect(GetOrAddRect(object)) {
    const auto offers = app.Get<Offers>().GetCount(app.Get<Tables>(), app.Get<WallClock>().Now());
    rect.setTransform(ui.Dp(6), ui.Dp(1.5f + 6 * float(offers.size())), ui.Dp(2) + ui.xPad(),
                      ui.Dp(10));
    ui.Card(rect);
    for (int i = 0; i < int(offers.size()); ++i) AddOfferCell(offers[i], i);
}

void OfferStrip::AddOfferCell(PopupType type, int index) {
    const auto label = [&]() -> std::string {
        switch (type) {
            case PopupType::LIMITTIME:
                return "限时";
            case PopupType::LIMITTIMEOLDPLAYER:
                return "限购";
            case PopupType::SEVENDAYS:
                return "七日";
            case PopupType::CUMULATIVE:
                return "累充";
            case PopupType::LEVELREWARDS:
                return "升级";
            default:
                return data.account.Get().promotionActivity.title;
        }
    };
    Rect& cell = rect.AddChild("CommercializeCell").Place(6, 6, 0, 0.5f + 6 * float(index));
    auto& picture =
        cell.AddChild("image").Place(3, 3, 1.5f, 0.5f).Add<Image>(GetOfferPicture(type));
    auto& text = cell.AddChild("text")
                     .Place(6, 3, 0, 3)
                     .Add<Label>(label(), ui.Font(12, UiKit::black, Align::Centre));
    text.usesMarkup = false;
    OneClickRx(cell, [this, type, &picture] { OnClick(type, picture); });
    // the picture on the button for level rewards depends on the player's level
    if (type == PopupType::LEVELREWARDS)
        data.me->medal.Watch(
            picture, [this, type, &picture](int) { picture.picture = GetOfferPicture(type); });
}

std::string OfferStrip::GetOfferPicture(PopupType type) const {
    switch (type) {
        case PopupType::SEVENDAYS:
            return "commercializeSevenDays";
        case PopupType::CUMULATIVE:
            return "commercializeTotal";
        case PopupType::FESTIVAL:
            return "commercializeFestival";
        case PopupType::LEVELREWARDS: {
            const auto& prefs = app.Get<GPlayerPrefs>();
            const bool isNew = GetMyLevel(app) > prefs.levelAtLastRewardsVisit.Get();
            return isNew ? "commercializeLevelHighlight" : "commercializeLevel";
        }
        default:
            return "commercializeLimit";
    }
}

void OfferStrip::OnClick(PopupType type, Image& picture) {
    const auto& offers = app.Get<Offers>();
    const std::int64_t now = app.Get<WallClock>().Now();
    // The strip is only built once. Since then the offer may have ended, or the player may have
    // bought it.
    const bool hasEnded = now > data.me->timeCreate + Offers::newPlayerSeconds;
    if (type == PopupType::LIMITTIME && hasEnded) return ToastPlayer(app, "限时促销结束了……");
    if ((type == PopupType::LIMITTIME && !offers.WillShowLimitTimeNewPlayer(now)) ||
        (type == PopupType::LIMITTIMEOLDPLAYER && !offers.WillShowLimitTimeOldPlayer(now)))
        return ToastPlayer(app, "已经买过了……");
    if (type == PopupType::SEVENDAYS && !data.account.Get().sevenDays.ongoing)
        return ToastPlayer(app, "已经领过了……");
    if (type != PopupType::LEVELREWARDS) return OpenOffer(app, type, true);
    PlaySFX(app, "tap");
    OpenLevelRewards(app);
    const auto& prefs = app.Get<GPlayerPrefs>();
    prefs.levelAtLastRewardsVisit.Set(GetMyLevel(app));
    picture.picture = GetOfferPicture(type);
}

namespace {

struct PackOffer {
    Pack pack;
    const char* chests;  // number of moon chests in the pack
    const char* picture;
    const char* priceBefore;  // former price in yuan
    const char* valueText;    // tag that compares the value with the price, such as "450%"
};
constexpr PackOffer packs[] = {
    {PackNewPlayer, "5", "commercialChest5", "27", "450%\n超值"},
    {PackOldPlayer, "10", "commercialChest10", "55", "367%\n超值"},
};

class OfferAlert : public Alert {
public:
    using Alert::Alert;
    void Start() override {
        Alert::Start();
        holder.AddChild("TagValue").Add<TagValue>().Show(valueText, 23, 2);
        if (hasOfferPictures) holder.AddChild("AlertSeasonCard").Add<AlertSeasonCard>();
        AddDiscountTag(*button, priceBefore);
        if (endTime == 0) return;
        Rect& countdown = holder.AddChild("CountDown");
        countdown.setTransform(holder.size.x, ui.Dp(2.5f), 0, holder.size.y - ui.Dp(12.3f));
        countdown.Add<Label>("", ui.Font(15, UiKit::black, Align::Centre));
        countdown.Add<CountDown>(endTime);
    }
    void Update() override {
        if (endTime == 0 || app.Get<WallClock>().Now() < endTime) return;
        ToastPlayer(app, "限时促销结束了……");
        Close();
    }

    std::string valueText, priceBefore;
    std::int64_t endTime = 0;       // Unix seconds; 0: the offer does not end
    bool hasOfferPictures = false;  // shows icons for the benefits of the season card
};

OfferAlert& OpenOfferAlert(App& app, const IapProduct& product, bool isAbleToDestroyInAnimShowing) {
    auto& alert = Open<OfferAlert>(app, "Alert");
    alert.showCloseButton = true;
    alert.isAbleToDestroyInAnimShowing = isAbleToDestroyInAnimShowing;
    alert.stringButton = GetDiscountButtonText(product);
    alert.OnClick = [&app, &product] { Buy(app, product); };
    return alert;
}

void OpenPackOffer(App& app, bool isNewPlayer, bool canCloseEarly) {
    const PackOffer& pack = packs[isNewPlayer ? 0 : 1];
    const IapProduct& product = *GetIapProductByPackId(pack.pack);
    const std::string chests = pack.chests;
    auto& alert = OpenOfferAlert(app, product, canCloseEarly);
    alert.stringTitle = product.title;
    alert.stringImage = pack.picture;
    alert.stringContent = "立即获得 " + chests + " 个月尘宝箱\n必定包含 " + chests +
                          " <color=#AC91FF>史诗</color> 及以上装备\n每个宝箱有 " +
                          GetLegendItemOddsText() +
                          " 概率开出 "
                          "<color=#FFA867>传说</color> 装备\n仅限购买 1 次\n<color=#fff>_</color>";
    alert.priceBefore = pack.priceBefore;
    alert.valueText = pack.valueText;
    const std::int64_t now = app.Get<WallClock>().Now();
    alert.endTime = isNewPlayer ? app.Get<Data>().me->timeCreate + Offers::newPlayerSeconds
                                : TimeStampToEndOfDay(now);
}

void OpenSeasonCardOffer(App& app, bool canCloseEarly) {
    auto& alert = OpenOfferAlert(app, *GetIapProductById(idSeasonCard), canCloseEarly);
    alert.stringTitle = "闪耀季卡";
    alert.stringImage = "seasonCard";
    alert.hasOfferPictures = true;
    alert.arg = 3;
    for (const std::string& line : seasonCardBenefits)
        alert.stringContent +=
            (alert.stringContent.empty() ? "" : "\n") + std::string(28, ' ') + line;
    alert.priceBefore = "650";
    alert.valueText = "955%\n超值";
}

}  // namespace

void OpenOffer(App& app, PopupType type, bool isAbleToDestroyInAnimShowing) {
    switch (type) {
        case PopupType::LIMITTIME:
            return OpenPackOffer(app, true, isAbleToDestroyInAnimShowing);
        case PopupType::LIMITTIMEOLDPLAYER:
            return OpenPackOffer(app, false, isAbleToDestroyInAnimShowing);
        case PopupType::SEASONCARD:
            return OpenSeasonCardOffer(app, isAbleToDestroyInAnimShowing);
        case PopupType::SEVENDAYS:
            ::Open<Alert4SevenDays>(app, "Alert4SevenDays").title = "七日奖励";
            return;
        case PopupType::CUMULATIVE:
            return ShowPaymentRewards(app);
        case PopupType::FESTIVAL:
            return ShowPromotions(app);
        default:
            return;
    }
}
