#pragma once
#include "game/battle/fighters/Emote.h"
#include "game/battle/fighters/view/DressedFigure.h"

class RunningEffect;
class ToyView;

// What is seen and heard of a player's gestures besides its body, and of its toys.
class EmoteView final : public Component {
public:
    explicit EmoteView(Object& object);  // which is dressed already

private:
    void Show(EmoteType type);
    void EnableFlowerTrails();
    void PlayWithAnimal(std::int32_t animal);
    void OnClipEvent(const ClipEvent& event);
    void GiveFlower();
    void PutToy(ToyType toy);

    Player& player;
    DressedFigure& dressedFigure;
    WeakRef<RunningEffect> tears;
    WeakRef<ToyView> toy;
};
