#include "game/ui/view/ItemAlert.h"

#include "game/data/Data.h"
#include "game/data/PlayerLevel.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/ui/view/AlertProgress.h"

const LookItem* FindOwnedItem(const StructUser& user, const LookItem& lookItem) {
    for (const auto& equipped : user.equipLook)
        if (equipped && equipped->IsSameItem(lookItem)) return &*equipped;
    for (const LookItem& unequipped : user.itemLook.Get())
        if (unequipped.IsSameItem(lookItem)) return &unequipped;
    return nullptr;
}

Alert* ShowLookItemInfoAlert(App& app, const LookItem& lookItem, const std::string& button,
                             std::function<void()> onClick) {
    const auto& tables = app.Get<Tables>();
    const auto& me = app.Get<Data>().me;
    const LookItem* owned = me ? FindOwnedItem(*me, lookItem) : nullptr;
    const LookItem item = FillInQuality(
        tables, owned ? *owned : LookItem{.id = lookItem.id, .typeItem = lookItem.typeItem});
    const int level = me ? GetLevel(tables, me->medal.Get()).level : 1;
    // The alert links to a description of the suit's skill, with its values for a suit of this
    // level.
    constexpr int suitLevel = 7;
    const auto facade = ToLookFacade(tables, item, true, level);
    if (!facade) return nullptr;
    Alert& alert = AlertLookItemInfoAndProgress(app, *facade, item,
                                                {.myself = true,
                                                 .showsSuitState = false,
                                                 .suit = {.level = suitLevel},
                                                 .buttonText = button});
    alert.OnClick = std::move(onClick);
    return &alert;
}
