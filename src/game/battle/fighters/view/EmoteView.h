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
    void BlessSteps();
    void PlayWith(std::int32_t animal);
    void Call(const ClipEvent& event);
    void GiveFlower();
    void PutToy(ToyType toy);

    Player& player;
    DressedFigure& dressed;
    Ref<RunningEffect> tears;
    Ref<ToyView> toy;
};
