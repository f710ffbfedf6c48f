#pragma once
#include "game/battle/fighters/view/Mount.h"
#include "game/battle/fighters/view/Slash.h"

class DeathLook;
class Player;
class Player;

// What is seen of a fighter, and how players leave a room and arrive in the next.
class FighterView final : public Component {
public:
    using Component::Component;
    void Start() override;

private:
    void ShowEnemy();
    void ShowPlayer(Player& player);
    void AddSlash(const Player& player);
    void Ride(MountType type);
    void FollowByCamera(Player& player);
    void WatchTransfers(Player& player);
    void ShowHealth(int hp);

    void Leave();
    void Arrive();
    void Scale(float from, float to, double seconds);

    float size = 1;
    bool isFallen = false;
    Ref<Mount> mount;
    Ref<Slash> slash;
};
