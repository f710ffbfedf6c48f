#pragma once
#include "engine/screen/stage/RunningEffect.h"

class Character;
class DressedFigure;
class Pet;
class Pets;
class Treasures;

// What is seen of the treasures, pets and suit of a player or the player boss, and of what a
// companion's do to it.
class TreasuresView final : public Component {
public:
    explicit TreasuresView(Object& object);  // which is dressed already
    void Start() override;
    void Update() override;

private:
    struct VisualState {
        std::int32_t costume = 0;  // the treasure that brought it
        bool isDoctor = false;     // a fishman with a degree
        bool hasCircle = false;    // of who makes it one, whatever it wears
        bool burns = false, hasThunder = false, hasNothung = false, hasMasks = false;
        bool hasHalo = false, hasWings = false, hasBubble = false;
        int ripeness = 1;  // of its banana
        bool operator==(const VisualState&) const = default;
    };
    VisualState ComputeVisualState() const;
    void ApplyVisualState(const VisualState& next);
    void ApplyCostume(const VisualState& next);
    void MoveWings();
    void ShowPet(Pet& pet);
    void ScalePets();
    void Ripen(Pet& banana, int ripeness);
    void ShowBubble(bool isThere);

    Character& fighter;
    Treasures& treasures;
    Pets& pets;
    DressedFigure& dressedFigure;
    VisualState visualState;
    std::vector<double> petsCameAt;
    WeakRef<RunningEffect> circle, bubble, sparkles;
    WeakRef<Transform> wings;
};
