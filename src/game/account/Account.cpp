#include "game/account/Account.h"

#include "game/data/Gain.h"
#include "game/data/GemPlaces.h"
#include "game/data/HeldRecords.h"
#include "game/data/Loadouts.h"
#include "game/data/UserData.h"
#include "game/match/MatchmakingService.h"
#include "game/store/Prices.h"

Account::Account(App& app)
    : app(app), data(app.Get<Data>()), api(app.Get<Api>()), tables(app.Get<Tables>()) {}

StructItem* Account::Find(int id, ItemType type) {
    return GetItemFromRawData(data.items, id, type);
}

void Account::AddDust(int star, int moon) {
    ++changes;
    Gain(data.me->star, star);
    Gain(data.me->moon, moon);
    dustChanged.Emit();
}

void Account::ItemsChanged() {
    ++changes;
    ItemsToEquipLookAndItemLook(tables, data);
    data.itemsDirty.Emit();
}

LookItem Account::Add(int id, ItemType type, int count) {
    StructItem* item = Find(id, type);
    if (!item) item = &data.items.emplace_back(StructItem{.itemId = id, .type = type});
    const ItemRaw before{.itemId = id, .count = item->count, .type = type};
    Gain(item->count, count);
    return Convert2LookItem(tables, before);
}

bool Account::MayChange(std::string_view what) const {
    const std::string whyNot = WhyNotChange(app, what);
    if (!whyNot.empty()) ToastPlayer(app, whyNot);
    return whyNot.empty();
}

static Task<Outcome<>> Refused() { co_return {Ending::Refused}; }

void Account::Wear(int id, ItemType type) {
    if (!MayChange("装备") || !Equip(data.items, Scheme(), id, type)) return;
    ItemsChanged();
    api.Equip(id, type);
}

void Account::TakeOff(ItemType type) {
    if (type == ItemType::WEAPON || !MayChange("装备") || !Unload(data.items, Scheme(), type))
        return;
    ItemsChanged();
    api.Unload(type);
}

void Account::UseLoadout(int scheme, ItemSchemeType purpose) {
    if (!MayChange("装备")) return;
    data.itemScheme.Change([=](ItemScheme& chosen) {
        if (purpose == ItemSchemeType::Equip) chosen.scheme = scheme;
        if (purpose == ItemSchemeType::SeasonRank) chosen.schemeBoss = scheme;
        if (purpose == ItemSchemeType::GuildWar) chosen.schemeGuildWar = scheme;
    });
    if (purpose == ItemSchemeType::Equip) ItemsChanged();
    api.UseItemScheme(scheme, purpose);
}

Task<Outcome<>> Account::UnlockGemSlots(int id, ItemType type) {
    return Then(api.GemSlotsUnlock(id, type), [=, this](Nothing) {
        StructItem* item = Find(id, type);
        if (!item) return;
        item->isUnlockSlot = true;
        const LookMeta* piece = tables.GetLook(id, type);
        const Price price = GetGemSlotUnlockPrice(piece ? piece->quality : 0);
        const bool isMoon = price.type == MoneyType::Moon;
        AddDust(isMoon ? 0 : -price.amount, isMoon ? -price.amount : 0);
        ItemsChanged();
    });
}

// The gem that is at a place now; 0 for none.
static int GemAt(const std::vector<std::int32_t>& places, int place) {
    return place >= 0 && place < std::ssize(places) ? places[place] : 0;
}

Task<Outcome<>> Account::InlayGem(int id, ItemType type, int gem, std::optional<int> place) {
    if (!MayChange("宝石")) return Refused();
    const int scheme = Scheme();
    const StructItem* item = Find(id, type);
    const int old = item && place ? GemAt(GetGemsByScheme(*item, scheme), *place) : 0;
    auto asked =
        old > 0 ? api.ReplaceGem(id, type, gem, *place, old) : api.AttachGem(id, type, gem);
    return Then(std::move(asked), [=, this](Nothing) {
        StructItem* item = Find(id, type);
        if (!item) return;
        AddCountByScheme(data.gemsLeft, gem, scheme, -wholeGem);
        if (old > 0) {
            AddCountByScheme(data.gemsLeft, old, scheme, wholeGem);
            ReplaceGem(GetGemsByScheme(*item, scheme), *place, gem);
        } else {
            AddGem(GetGemsByScheme(*item, scheme), gem);
        }
        ItemsChanged();
    });
}

Task<Outcome<>> Account::TakeOutGem(int id, ItemType type, int place) {
    if (!MayChange("宝石")) return Refused();
    const int scheme = Scheme();
    const StructItem* item = Find(id, type);
    const int gem = item ? GemAt(GetGemsByScheme(*item, scheme), place) : 0;
    return Then(api.UnInlayGem(id, type, gem, place), [=, this](Nothing) {
        StructItem* item = Find(id, type);
        if (!item) return;
        AddCountByScheme(data.gemsLeft, gem, scheme, wholeGem);
        RemoveGem(GetGemsByScheme(*item, scheme), place);
        ItemsChanged();
    });
}
