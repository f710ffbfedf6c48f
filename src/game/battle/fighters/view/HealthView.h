#pragma once
#include <deque>

#include "engine/net/NetObject.h"
#include "game/battle/fighters/view/DamageNumber.h"
#include "game/battle/fighters/view/DeathLook.h"
#include "game/battle/fighters/view/StatusBar.h"

struct HPNetworkData;
class Character;

// What is seen and heard of a fighter's health: its bar, what each blow and cure is worth, and how
// it falls and rises.
class HealthView final : public Component {
public:
    explicit HealthView(Object& object);  // which has its Character and its Figure already
    void Start() override;

    // Of those that the own player deals or takes. Nothing was lost: it was immune.
    void ShowNumber(int number, NumberType type, NetId from);

    Ref<StatusBar> statusBar;  // of enemies until they fall

private:
    void Change(const HPNetworkData& before, const HPNetworkData& now);
    NumberType KindOfLoss();
    void ShowHeal();
    void Fall(bool isAnimated);
    void ShowRevival();
    void Rise();
    void LookAtPlayer(double after);

    Character& character;
    DeathLook& look;
    int damageNumberCount = 0;
    double healShownUntil = 0, healHeardUntil = 0;  // players healed at once sound as one

    struct Seen {
        bool isCritical = false;
        double until = 0;
    };
    std::deque<Seen> blows;  // whose damage the server has not told yet
};
