#include "game/ui/view/ItemAlert.h"

#include "game/data/Data.h"
#include "game/data/PlayerLevel.h"
#include "game/ui/view/AlertProgress.h"

const LookItem* FindOwnedItem(const StructUser& user, const LookItem& piece) {
    for (const auto& worn : user.equipLook)
        if (worn && worn->IsSamePiece(piece)) return &*worn;
    for (const LookItem& held : user.itemLook.Get())
        if (held.IsSamePiece(piece)) return &held;
    return nullptr;
}

Alert* ShowLookItemInfoAlert(App& app, const LookItem& piece, const std::string& button,
                             std::function<void()> onClick) {
    const auto& tables = app.Get<Tables>();
    const auto& me = app.Get<Data>().me;
    const LookItem* owned = me ? FindOwnedItem(*me, piece) : nullptr;
    const LookItem item =
        WithQuality(tables, owned ? *owned : LookItem{.id = piece.id, .typeItem = piece.typeItem});
    const int level = me ? GetLevel(tables, me->medal.Get()).level : 1;
    // The alert describes the suit's skill as it is at this level.
    constexpr int levelOfSuit = 7;
    const auto facade = ToLookFacade(tables, item, true, level);
    if (!facade) return nullptr;
    Alert& alert = AlertLookItemInfoAndProgress(
        app, *facade, item,
        {.myself = true, .fromCell = false, .suit = {.level = levelOfSuit}, .buttonText = button});
    alert.OnClick = std::move(onClick);
    return &alert;
}
