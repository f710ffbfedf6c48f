#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/stage/Figure.h"

// How a fighter falls: its body dissolves from the feet up. Of players a statue of crystal stays,
// just as they stood.
class DeathLook final : public Component {
public:
    explicit DeathLook(Object& object);  // which has its Figure already

    void Fall(bool isAnimated);
    void Dissolve(double seconds);  // all of it, from the feet up
    void Wake();                    // the statue shines; soon it rises
    void Rise();
    void Dress();  // its figure wears something else now: so does the statue

private:
    void AddStatue();
    void Vanish();

    Figure& figure;
    std::shared_ptr<const Shape> body;  // while it is gone
    Ref<Object> statue;
    Loop::TweenId falling = 0;
};
