#pragma once
#include "game/kit/view/UiKit.h"

class BattleData;
class Fighters;

bool IsInBossRoom(const BattleData& battle);  // whose name and health lie below the counters

// Points from the edge of the screen at the nearest enemy, or at the door once all are beaten. What
// can be seen needs no pointer.
class Guide final : public Component {
public:
    static bool IsWanted(const App& app);  // some battles show their way themselves

    explicit Guide(Object& object);
    void Update() override;

private:
    std::optional<glm::vec3> Target() const;
    void PointAt(glm::vec2 target);
    void Fade(bool willShow);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
    bool isGuideShow = false;
    Loop::TweenId tweenGuide = 0;
};
