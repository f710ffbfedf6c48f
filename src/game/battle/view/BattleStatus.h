#pragma once
#include "game/kit/view/UiKit.h"
#include "game/session/BattleScene.h"

// What lies over a battle: what the players wait for, and the way to the settings.
class BattleStatus final : public Component {
public:
    explicit BattleStatus(Object& object);
    void Start() override;

    void SetToastBattle(const BattleToast& toast);

private:
    UiKit& ui;
    Rect& rect;
    Rect& toastBattle;
    Image& toastImage;
    Label& toastText;
};
