#pragma once
#include "engine/core/Loop.h"
#include "game/battle/fighters/view/FighterLabels.h"

class Character;

// What is left of a fighter's health, and how much rage it has. It floats over the fighter; those
// of bosses stay at the top of the screen, with their name.
class StatusBar final : public Component {
public:
    StatusBar(Object& object, Character& character);
    void LateUpdate() override;

    void Show(bool isAnimated);
    void Hide(bool isAnimated);
    bool IsOfBoss() const { return isOfBoss; }
    // What a player has found pops up beside its bar.
    void ShowTreasure(int treasureId, bool isHongbao);

private:
    enum Part { HPBack, HPDelta, HPCurrent, MPBack, MPCurrent, partCount };

    void LayOutFloating();
    void LayOutBoss();
    Rect& AddName(Rect& holder, glm::vec2 corner);
    void PlaceRow(Part first, Part last, float width, float height, float y);
    void AddTint(const char* picture);
    void AddTreasure();
    void Follow(bool glides);
    void UpdateHPClient();
    void RefreshHPWithoutAnim();
    void SetHealth(float health);
    float Health() const;
    void ScaleTo(Rect& scaled, float from, float to, double seconds);

    const FighterLabels& labels;
    const UiKit& ui;
    const WeakRef<Character> character;
    const bool isOfBoss;
    Rect& rect;
    Image* parts[partCount];
    Image* tint = nullptr;   // over the health of whoever is not this phone's player
    std::int32_t hpMax = 0;  // as shown
    Rect* treasureHolder = nullptr;
    Loop::TweenId tween = 0, tweenTreasure = 0;
    std::map<const Rect*, Loop::TweenId> scaleTweens;
};
