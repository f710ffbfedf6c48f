#include "game/home/Offers.h"

#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/MyAccount.h"
#include "game/data/PlayerLevel.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/store/PayService.h"

static constexpr const char* newPlayerPackKey = "CommercializeLimitTime";
static constexpr const char* dailyPackKey = "CommercializeLimitTimeOldPlayer";

std::string Offers::GetStorageKey(const char* pack) const {
    return pack + std::to_string(data.MyUserId());
}

bool Offers::WillShowLimitTimeNewPlayer(std::int64_t now) const {
    return data.me && now <= data.me->timeCreate + newPlayerSeconds &&
           !storage.HasKey(GetStorageKey(newPlayerPackKey));
}

bool Offers::WillShowLimitTimeOldPlayer(std::int64_t now) const {
    return storage.GetString(GetStorageKey(dailyPackKey)) != GetToday(now);
}

void Offers::OnNewPlayerPackPurchased() { storage.SetInt(GetStorageKey(newPlayerPackKey), 1); }

void Offers::OnOldPlayerPackPurchased(std::int64_t purchasedAt) {
    const std::string lastPurchaseDay = storage.GetString(GetStorageKey(dailyPackKey));
    storage.SetString(GetStorageKey(dailyPackKey),
                      std::max(lastPurchaseDay, GetToday(purchasedAt)));
}

std::vector<PopupType> Offers::GetCount(const Tables& tables, std::int64_t now) const {
    std::vector<PopupType> offers{PopupType::LEVELREWARDS};
    if (data.account.Get().sevenDays.ongoing) offers.push_back(PopupType::SEVENDAYS);
    if (HasPaymentService(data) && data.me && GetLevel(tables, data.me->medal.Get()).level > 1) {
        if (WillShowLimitTimeNewPlayer(now))
            offers.push_back(PopupType::LIMITTIME);
        else if (WillShowLimitTimeOldPlayer(now))
            offers.push_back(PopupType::LIMITTIMEOLDPLAYER);
    }
    if (data.account.Get().recharge.total > 0) offers.push_back(PopupType::CUMULATIVE);
    if (data.account.Get().promotionActivity.Enabled()) offers.push_back(PopupType::FESTIVAL);
    return offers;
}

std::optional<PopupType> Offers::ChooseOffer(std::int64_t now) const {
    if (WillShowLimitTimeNewPlayer(now)) return PopupType::LIMITTIME;
    if (WillShowLimitTimeOldPlayer(now)) return PopupType::LIMITTIMEOLDPLAYER;
    if (data.me && data.me->HasSeasonCard(now)) return {};
    return PopupType::SEASONCARD;
}

bool Offers::WillPopUp(bool isFirstTimeHome, const LastBattleResult& lastBattle, std::int64_t now) {
    if (!HasPaymentService(data)) return false;
    const std::string today = GetToday(now);
    if (isFirstTimeHome) return WillPopUpByTrigger(today, PopupTrigger::LAUNCH);
    if (lastBattle == ResultUIType::WIN || lastBattle == ResultUIType::WINTIRED)
        return ++countGoodDream == (isFirstDayLaunch ? 1 : 4) &&
               WillPopUpByTrigger(today, PopupTrigger::GOODDREAM);
    if (lastBattle == ResultUIType::LOSE || lastBattle == ResultUIType::LOSEBOSS)
        return ++countBadDream == 1 && WillPopUpByTrigger(today, PopupTrigger::BADDREAM);
    return false;
}

// Returns whether an offer may open on this occasion: once a day, but not at the very first start
// on a phone.
bool Offers::WillPopUpByTrigger(const std::string& today, PopupTrigger trigger) {
    static constexpr const char* keys[] = {"PopupLaunch", "PopupGoodDream", "PopupBadDream"};
    const char* key = keys[int(trigger)];
    const bool isKnown = storage.HasKey(key);
    if (isKnown && storage.GetString(key) == today) return false;
    storage.SetString(key, today);
    if (isKnown || trigger != PopupTrigger::LAUNCH) return true;
    isFirstDayLaunch = true;
    return false;
}
