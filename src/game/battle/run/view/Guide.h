#pragma once
#include "game/kit/view/UiKit.h"

class BattleData;
class BattleScene;
class Fighters;

bool IsInBossRoom(const BattleData& battle);
bool HasBossBar(const BattleScene& scene);  // a boss's name and health lie below the counters

// Where the player goes next: to the nearest enemy, once all are beaten to a companion who has
// fallen, before a fight on the clock to the chests of its treasures, and then to the door. Nowhere
// while the nearest enemy is not known.
std::optional<glm::vec3> GuideGoal(const Fighters& fighters);

// Points there from the edge of the screen. What can be seen needs no pointer.
class Guide final : public Component {
public:
    static bool IsWanted(const App& app);  // some battles show their way themselves

    explicit Guide(Object& object);
    void Update() override;

private:
    void PointAt(glm::vec2 target);
    float ArrowAlpha() const;
    void Nudge();
    void Fade(bool willShow);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
    Image& arrow;  // nudges within its place
    bool isGuideShow = false;
    Loop::TweenId tweenGuide = 0;
};
