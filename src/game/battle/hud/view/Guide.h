#pragma once
#include "game/ui/view/UiKit.h"

class BattleData;
class BattleScene;
class Fighters;

bool IsInBossRoom(const BattleData& battle);
// Returns whether a boss's name and health are shown below the counters.
bool HasBossHealthBar(const BattleScene& scene);

// Returns where the player should go next: to the nearest enemy; after the fight to a dead
// companion, then to the chests before a timed fight, and then to the door. Returns null while the
// nearest enemy is unknown.
std::optional<glm::vec3> FindGuideTarget(const Fighters& fighters);

// An arrow at the edge of the screen that points to the place where the player should go next. It
// is hidden while that place is visible.
class Guide final : public Component {
public:
    static bool IsGuideEnabled(const App& app);  // false in battles that show hints of their own

    explicit Guide(Object& object);  // arrow to the place where the player should go
    void Update() override;

private:
    void PointArrowAt(glm::vec2 target);
    float GetArrowAlpha() const;
    void AnimateArrow();
    void Fade(bool willShow);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
    Image& arrow;                  // moves within `rect`
    bool isGuideShow = false;      // whether the arrow is visible
    Loop::TweenId tweenGuide = 0;  // fades the arrow
};
