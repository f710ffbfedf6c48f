#include "game/kit/view/ItemAlert.h"

#include "game/data/Data.h"
#include "game/data/PlayerLevel.h"
#include "game/kit/view/AlertProgress.h"

static LookItem GetItem(const StructUser& me, const LookItem& piece) {
    for (const auto& worn : me.equipLook)
        if (worn && worn->IsSamePiece(piece)) return *worn;
    for (const LookItem& held : me.itemLook.Get())
        if (held.IsSamePiece(piece)) return held;
    return {.id = piece.id, .typeItem = piece.typeItem};
}

void ShowLookItemInfoAlert(App& app, const LookItem& piece) {
    const auto& tables = app.Get<Tables>();
    const auto& me = app.Get<Data>().me;
    const LookItem item = WithQuality(tables, me ? GetItem(*me, piece) : piece);
    const int level = me ? GetLevel(tables, me->medal.Get()).level : 1;
    constexpr int levelOfSuit = 7;  // for which its skill is explained
    if (const auto facade = ToLookFacade(tables, item, true, level))
        AlertLookItemInfoAndProgress(
            app, *facade, item,
            {.myself = true, .fromCell = false, .suit = {.level = levelOfSuit}});
}
