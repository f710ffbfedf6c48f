#pragma once
#include "engine/core/Transform.h"
#include "game/battle/fighters/Emote.h"

// A player's toy in front of the player: a piano, or a row of singing ducks.
class ToyView final : public Component {
public:
    ToyView(Object& object, const Transform& player, ToyType type);
    void Update() override;

    void PlayNote(std::int32_t key);
    void Hide();

private:
    void AddPiano();
    void AddDucks();
    void MoveDucks();
    void Sing(std::int32_t key);

    const WeakRef<const Transform> player;
    const ToyType type;
    Transform& transform;
    struct Duck {
        Transform& transform;
        double duckLastSangAt = -1;
        float duckLeanDirection = 1;  // side to which the toy duck leans while it sings: 1 or -1
    };
    std::vector<Duck> ducks;
    std::int32_t loadedSoundCount = 0;
};

glm::vec3 GetPianoKeyColour(std::int32_t key);  // colours of the rainbow, in the order of the keys
