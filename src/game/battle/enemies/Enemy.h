#pragma once
#include "game/battle/enemies/Brain.h"
#include "game/battle/fighters/Character.h"

// Whoever stands in the players' way. The server or host moves it, and its object bears its id as
// name.
class Enemy : public Character {
public:
    explicit Enemy(Object& object);
    void OnSpawn() override;

    const int enemyID;
    const bool isBoss;
    Brain& brain;

protected:
    void InitAttribute() override;

private:
    void Fall();
};
