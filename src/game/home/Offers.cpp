#include "game/home/Offers.h"

#include "game/data/GameDay.h"
#include "game/data/PlayerLevel.h"
#include "game/data/StructMe.h"

static constexpr const char* newPlayerPack = "CommercializeLimitTime";
static constexpr const char* dailyPack = "CommercializeLimitTimeOldPlayer";

std::string Offers::KeyOf(const char* pack) const {
    return pack + std::to_string(data.me ? data.me->userId : 0);
}

bool Offers::WillShowLimitTimeNewPlayer(std::int64_t now) const {
    return data.me && now <= data.me->timeCreate + newPlayerSeconds &&
           !storage.HasKey(KeyOf(newPlayerPack));
}

bool Offers::WillShowLimitTimeOldPlayer(std::int64_t now) const {
    return storage.GetString(KeyOf(dailyPack)) != GetToday(now);
}

void Offers::LimitTimePurchased() { storage.SetInt(KeyOf(newPlayerPack), 1); }

void Offers::LimitTimeOldPlayerPurchased(std::int64_t at) {
    const std::string latest = storage.GetString(KeyOf(dailyPack));
    storage.SetString(KeyOf(dailyPack), std::max(latest, GetToday(at)));
}

std::vector<PopupType> Offers::GetCount(const Tables& tables, std::int64_t now) const {
    std::vector<PopupType> offers{PopupType::LEVELREWARDS};
    if (data.account.Get().sevenDays.ongoing) offers.push_back(PopupType::SEVENDAYS);
    if (data.me && GetLevel(tables, data.me->medal.Get()).level > 1) {
        if (WillShowLimitTimeNewPlayer(now))
            offers.push_back(PopupType::LIMITTIME);
        else if (WillShowLimitTimeOldPlayer(now))
            offers.push_back(PopupType::LIMITTIMEOLDPLAYER);
    }
    if (data.account.Get().recharge.total > 0) offers.push_back(PopupType::CUMULATIVE);
    if (data.account.Get().promotionActivity.Enabled()) offers.push_back(PopupType::FESTIVAL);
    return offers;
}

std::optional<PopupType> Offers::Choose(std::int64_t now) const {
    if (WillShowLimitTimeNewPlayer(now)) return PopupType::LIMITTIME;
    if (WillShowLimitTimeOldPlayer(now)) return PopupType::LIMITTIMEOLDPLAYER;
    if (data.me && data.me->HasSeasonCard(now)) return {};
    return PopupType::SEASONCARD;
}

bool Offers::WillPopUp(bool isFirstTimeHome, const LastBattleResult& last, std::int64_t now) {
    const std::string today = GetToday(now);
    if (isFirstTimeHome) return WillPopUpByTrigger(today, PopupTrigger::LAUNCH);
    if (last == ResultUIType::WIN || last == ResultUIType::WINTIRED)
        return ++countGoodDream == (isFirstDayLaunch ? 1 : 4) &&
               WillPopUpByTrigger(today, PopupTrigger::GOODDREAM);
    if (last == ResultUIType::LOSE || last == ResultUIType::LOSEBOSS)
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
