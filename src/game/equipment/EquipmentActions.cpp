#include "game/equipment/EquipmentActions.h"

#include "game/data/Loadouts.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/match/MatchmakingService.h"

static constexpr auto notWorn = "装备失败，网络连接坏了……";

bool CheckCanChange(const App& app, std::string_view what) {
    const std::string whyNot = WhyEquipmentLocked(app, what);
    if (!whyNot.empty()) ToastPlayer(app, whyNot);
    return whyNot.empty();
}

static int Scheme(const App& app) { return app.Get<Data>().account.Get().itemScheme.scheme; }

void EquipItem(App& app, int id, ItemType type) {
    if (!CheckCanChange(app, "装备")) return;
    const EquipRequest ask{.itemEquip = id, .type = std::int32_t(type), .scheme = Scheme(app)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(ask), notWorn);
}

void UnequipItem(App& app, ItemType type) {
    const bool isWorn = app.Get<Data>().me->equipLook[int(type)].has_value();
    if (type == ItemType::WEAPON || !isWorn || !CheckCanChange(app, "装备")) return;
    const UnloadRequest ask{.position = std::int32_t(type), .scheme = Scheme(app)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(ask), notWorn);
}

void UseLoadout(App& app, int scheme, ItemSchemeType purpose) {
    if (!CheckCanChange(app, "装备")) return;
    const UseItemSchemeRequest ask{scheme, std::int32_t(purpose)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(ask),
                                        "使用装备方案失败，网络连接坏了……");
}

// Returns the ID of the gem in a gem slot, or 0 if the slot is empty.
static int GemAt(const App& app, int id, ItemType type, int place) {
    const StructItem* item = GetItemFromRawData(app.Get<Data>().account.Get().item, id, type);
    if (!item) return 0;
    const std::vector<std::int32_t>& gems = GetGemsByScheme(*item, Scheme(app));
    return place >= 0 && place < std::ssize(gems) ? gems[place] : 0;
}

static Task<Response<>> Refused() { co_return {RequestStatus::Refused}; }

Task<Response<>> InlayGem(App& app, int id, ItemType type, int gem, std::optional<int> gemSlot) {
    if (!CheckCanChange(app, "宝石")) return Refused();
    AttachOrReplaceGemRequest ask{id, std::int32_t(type), gem, Scheme(app)};
    if (const int old = gemSlot ? GemAt(app, id, type, *gemSlot) : 0; old > 0) {
        ask.position = *gemSlot;
        ask.oldGemId = old;
    }
    return app.Get<Account>().Execute(ask);
}

Task<Response<>> UnInlayGem(App& app, int id, ItemType type, int gemSlot) {
    if (!CheckCanChange(app, "宝石")) return Refused();
    const UnInlayGemRequest ask{id, std::int32_t(type), GemAt(app, id, type, gemSlot), gemSlot,
                                Scheme(app)};
    return app.Get<Account>().Execute(ask);
}
