#pragma once
#include "engine/screen/3d/RunningEffect.h"

class Character;
class DressedFigure;
class Pet;
class Pets;
class Treasures;

// Shows the treasures, pets and suit of a player or of the PlayerBoss on its model, and also the
// effects of the companion's treasures.
class TreasuresView final : public Component {
public:
    explicit TreasuresView(Object& object);  // `object` must already have a DressedFigure
    void Start() override;
    void Update() override;

private:
    struct TreasureVisuals {
        std::int32_t costume = 0;  // id of a treasure that gives this costume; 0: none
        bool isDoctor = false;     // wears the doctor's variant of the fishman costume
        // True if the companion has the fishman treasure. It gives this fighter the fishman costume
        // and a circle on the ground. The circle stays even if another costume replaces this one.
        bool hasCircleEffect = false;
        bool hasBurningWeapon = false, hasThunderBlade = false, hasNothungSword = false;
        bool hasMasks = false;
        bool hasHalo = false, hasWings = false, hasShieldBubble = false;
        int bananaRipeness = 1;  // appearance of the banana pet, 1 to 4
        bool operator==(const TreasureVisuals&) const = default;
    };
    TreasureVisuals ComputeTreasureVisuals() const;
    void ApplyTreasureVisuals(const TreasureVisuals& newState);
    void ApplyCostume(const TreasureVisuals& newState);
    void UpdateWings();
    void ShowPet(Pet& pet);
    void UpdateSizesOfPets();
    void SetBananaRipeness(Pet& banana, int ripeness);
    void ShowShieldBubble(bool isVisible);

    Character& fighter;
    Treasures& treasures;
    Pets& pets;
    DressedFigure& dressedFigure;
    TreasureVisuals treasureVisuals;
    std::vector<double> petsAddedAt;
    WeakRef<RunningEffect> circle;
    WeakRef<RunningEffect> shieldBubbleEffect;
    WeakRef<RunningEffect> sparkleEffect;  // on a banana pet with ripeness 3
    WeakRef<Transform> wings;
};
