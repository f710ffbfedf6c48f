#pragma once
#include "game/ui/view/UiKit.h"

class BattleData;
class BattleScene;
class Fighters;

bool IsInBossRoom(const BattleData& battle);
// Returns whether the current room has a boss. The top of the screen is then reserved for the name
// and the health of the boss, even after its death.
bool HasBossHealthBar(const BattleScene& scene);

// Returns where the player should go next, such as the nearest enemy or the door. Returns nothing
// while the nearest enemy is unknown.
std::optional<glm::vec3> FindGuideTarget(const Fighters& fighters);

// An arrow at the edge of the screen that points to the place where the player should go next. It
// is hidden while that place is visible.
class Guide final : public Component {
public:
    static bool IsGuideEnabled(const App& app);  // false in the first story and in snowball fights

    explicit Guide(Object& object);
    void Update() override;

private:
    void PointArrowAt(glm::vec2 target);
    float GetArrowAlpha() const;
    void AnimateArrow();
    void Fade(bool willShow);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
    Image& arrow;  // moves within `rect`
    bool isGuideShow = false;
    Loop::TweenId tweenGuide = 0;
};
