#pragma once
#include "game/battle/fighters/Emote.h"
#include "game/battle/fighters/view/DressedFigure.h"

class RunningEffect;
class ToyView;

// Shows effects and plays sounds for a player's gestures, and shows the player's toy.
class EmoteView final : public Component {
public:
    // The object must already have its Player and DressedFigure.
    explicit EmoteView(Object& object);

private:
    void Show(EmoteType type);
    void EnableFlowerTrails();
    void PlayWithAnimal(std::int32_t animalId);
    void OnClipEvent(const ClipEvent& event);
    void ShowFlower();
    void UpdateToy(ToyType toy);

    Player& player;
    DressedFigure& dressedFigure;
    WeakRef<RunningEffect> tears;
    WeakRef<ToyView> toy;
};
