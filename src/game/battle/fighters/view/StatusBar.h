#pragma once
#include "engine/core/Loop.h"
#include "game/battle/fighters/view/FighterLabels.h"

class Character;

// Shows the health of a fighter, and the rage of players and of the player boss. The bar floats
// above the fighter; bars of bosses are at the top of the screen, together with the name.
class StatusBar final : public Component {
public:
    StatusBar(Object& object, Character& character);
    void LateUpdate() override;

    void Show(bool isAnimated);
    void Hide(bool isAnimated);
    bool IsBossStatusBar() const { return isBossStatusBar; }
    // Shows an icon beside the player's health bar for a moment: a treasure, or the contents of a
    // red envelope: `treasureId` is then a HongbaoType.
    void ShowTreasure(int treasureId, bool isHongbao);

private:
    enum BarPart { HPBack, HPDelta, HPCurrent, MPBack, MPCurrent, barPartCount };  // MP: rage

    void LayOutFloatingBar();
    void LayOutBossBar();
    Rect& AddName(Rect& holder, glm::vec2 corner);
    void PlaceBarParts(BarPart first, BarPart last, float width, float height, float y);
    void AddHealthTint(const char* picture);
    void AddTreasureIcon();
    void FollowFighter(bool isSmoothed);
    void UpdateHPClient();
    void RefreshHPWithoutAnim();
    void ShowHealth(float fraction);
    float GetHealthFraction() const;
    void ScaleTo(Rect& element, float from, float to, double seconds);

    const FighterLabels& labels;
    const UiKit& ui;
    const WeakRef<Character> character;
    const bool isBossStatusBar;
    Rect& rect;
    Image* barImages[barPartCount];
    Rect* bossName = nullptr;     // null if several bosses share a name, and for other fighters
    Image* healthTint = nullptr;  // colours the other player's health bar; null in all other bars
    std::int32_t hpMax = 0;       // the maximum health for which the bar was last drawn
    Rect* treasureHolder = nullptr;
    Loop::TweenId tween = 0;  // animates the health that was just lost
    Loop::TweenId tweenTreasure = 0;
    std::map<const Rect*, Loop::TweenId> scaleTweens;
};
