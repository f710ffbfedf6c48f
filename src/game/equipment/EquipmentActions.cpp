#include "game/equipment/EquipmentActions.h"

#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/Loadouts.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/match/MatchmakingService.h"

static constexpr auto equipFailedText = "装备失败，网络连接坏了……";

bool CheckCanChangeEquipment(const App& app, std::string_view subject) {
    const std::string reason = WhyEquipmentLocked(app, subject);
    if (!reason.empty()) ToastPlayer(app, reason);
    return reason.empty();
}

static int GetActiveLoadout(const App& app) {
    return app.Get<Data>().account.Get().itemScheme.scheme;
}

void EquipItem(App& app, int id, ItemType type) {
    if (!CheckCanChangeEquipment(app, "装备")) return;
    const EquipRequest request{
        .itemEquip = id, .type = std::int32_t(type), .scheme = GetActiveLoadout(app)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(request),
                                        equipFailedText);
}

void UnequipItem(App& app, ItemType type) {
    const bool isEquipped = app.Get<Data>().me->equipLook[int(type)].has_value();
    if (type == ItemType::WEAPON || !isEquipped || !CheckCanChangeEquipment(app, "装备")) return;
    const UnloadRequest request{.position = std::int32_t(type), .scheme = GetActiveLoadout(app)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(request),
                                        equipFailedText);
}

void UseLoadout(App& app, int scheme, ItemSchemeType purpose) {
    if (!CheckCanChangeEquipment(app, "装备")) return;
    const UseItemSchemeRequest request{scheme, std::int32_t(purpose)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(request),
                                        "使用装备方案失败，网络连接坏了……");
}

// Returns the ID of the gem in a gem slot, or 0 if the slot is empty.
static int GetGemInSlot(const App& app, int id, ItemType type, int gemSlot) {
    const StructItem* item = GetItemFromRawData(app.Get<Data>().account.Get().item, id, type);
    if (!item) return 0;
    const std::vector<std::int32_t>& gems = GetGemsByScheme(*item, GetActiveLoadout(app));
    return gemSlot >= 0 && gemSlot < std::ssize(gems) ? gems[gemSlot] : 0;
}

static Task<Response<>> MakeRefusedResponse() { co_return {RequestStatus::Refused}; }

Task<Response<>> InlayGem(App& app, int id, ItemType type, int gem, std::optional<int> gemSlot) {
    if (!CheckCanChangeEquipment(app, "宝石")) return MakeRefusedResponse();
    AttachOrReplaceGemRequest request{id, std::int32_t(type), gem, GetActiveLoadout(app)};
    if (const int oldGem = gemSlot ? GetGemInSlot(app, id, type, *gemSlot) : 0; oldGem > 0) {
        request.position = *gemSlot;
        request.oldGemId = oldGem;
    }
    return app.Get<Account>().Execute(request);
}

Task<Response<>> UnInlayGem(App& app, int id, ItemType type, int gemSlot) {
    if (!CheckCanChangeEquipment(app, "宝石")) return MakeRefusedResponse();
    const UnInlayGemRequest request{id, std::int32_t(type), GetGemInSlot(app, id, type, gemSlot),
                                    gemSlot, GetActiveLoadout(app)};
    return app.Get<Account>().Execute(request);
}
