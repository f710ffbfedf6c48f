#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/battle/fighters/Emote.h"
#include "game/ui/view/UiKit.h"

class Player;

std::vector<ToyType> GetOwnedToyInstruments(const App& app);
// Opens the keyboard for one of these toys, after a selection if there are several. The player must
// own at least one.
void ChooseAndPlayToyInstrument(App& app);

// A keyboard for a toy instrument. The toy stands in the room as long as the keyboard is open.
class PianoUI final : public Component {
public:
    PianoUI(Object& object, Player& player);  // the player's toy must already be in the room
    void Update() override;
    void OnDestroy() override;

private:
    void AddPianoKey(std::int32_t key);
    Loop::TweenId AnimateKeyPress(Image& keyImage, bool isRootNote);
    void PressPianoKey(std::int32_t key);
    // The first five keys are compared with a secret tune, which triggers a surprise.
    void CompareWithSecretTune(std::int32_t key);
    void FullScreen();  // turns the piano keyboard by 90 degrees and enlarges it, or back
    void Close();

    UiKit& ui;
    const WeakRef<Player> player;
    Rect& holder;
    TouchLayer layer{app};
    float uprightKeyboardY = 0;  // y position when the keyboard is not turned
    bool isVertical = false;     // whether the keyboard is turned by 90 degrees
    std::size_t tuneKeysPlayed = 0;
    bool matchesSecretTune = true;
};
