#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/battle/fighters/Emote.h"
#include "game/kit/view/UiKit.h"

class Player;

// The toys that the signed-in player owns, and the way to one of them, which may lead over a
// choice.
std::vector<ToyType> ToysOf(const App& app);
void PickToy(App& app);

// Fifteen keys, three rows of five. The toy stands there for as long as they do.
class PianoUI final : public Component {
public:
    PianoUI(Object& object, Player& player);  // who has put down the toy already
    void Update() override;
    void OnDestroy() override;

private:
    void AddKey(std::int32_t key);
    Loop::TweenId AnimateKeyPress(Image& face, bool isRoot);
    void Press(std::int32_t key);
    void AddNumberInput(std::int32_t key);
    void FullScreen();
    void Close();

    UiKit& ui;
    const WeakRef<Player> player;
    Rect& holder;
    TouchLayer layer{app};
    float restY = 0;  // where the keys lie when they are not turned
    bool isVertical = false;
    std::size_t pressedCount = 0;  // keys, as far as they can be the hidden tune
    bool matchesTune = true;
};
