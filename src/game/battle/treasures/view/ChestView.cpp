#include "game/battle/treasures/view/ChestView.h"

#include "engine/anim/Animator.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/account/PlayerScreen.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/treasures/view/GoodsPanels.h"

static constexpr double panelAfter = 0.5;

bool ChestView::HasPhoto() const {
    return !hasTakenPhoto && app.Get<BattleData>().GetFriendUserData();
}

bool ChestView::IsAllSoldOut() const {
    const Player* me = app.Get<BattleScene>().Me();
    return me && me->goods.state.left.empty() && !HasPhoto();
}

void ChestView::Open() {
    if (isOpening) return;
    if (IsAllSoldOut()) return ToastPlayer(app, "宝箱空啦");
    isOpening = true;
    object.Find<Animator>()->Set("open", true);
    app.Get<Audio>().PlayMedium("chest", false, AssetGroups::UIType::BATTLE);
    PlayEffect(object, "TransferEnd", {}, 0, 0.6f);
    app.loop.Delay(*this, panelAfter, [this] { ::Open<ChestPanel>(app, "ChestPanel", *this); });
}

void ChestView::Close() {
    isOpening = false;
    object.Find<Animator>()->Set("open", false);
}
