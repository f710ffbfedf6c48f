#include "game/battle/enemies/ClipCalls.h"

#include <map>

#include "game/battle/enemies/Enemy.h"

namespace {

struct Moment {
    Enemy& enemy;
    const Skill& skill;
    const std::string& argument;
};

// It runs off once the wind-up is over, and takes the whole strike for its full distance.
void DashServer(const Moment& now) {
    Brain& brain = now.enemy.brain;
    const std::optional<glm::vec3> goal = brain.Goal(now.skill.distance);
    if (!goal) return;
    const float share =
        glm::length(*goal - now.enemy.transform.WorldPosition()) / now.skill.distance;
    brain.Go({goal->x, goal->z, brain.Seconds(now.skill.preAttackTime),
              brain.Seconds(now.skill.attackTime) * share});
}

struct ClipCall {
    enum Side { Server, Client, Everywhere };

    Side side;
    void (*run)(const Moment&);
};

const std::map<std::string_view, ClipCall> calls = {
    {"DashServer", {ClipCall::Server, DashServer}},
};

}  // namespace

void RunClipCall(Enemy& enemy, const ClipEvent& event) {
    const auto found = calls.find(event.handler);
    const Skill* skill = enemy.brain.Current();
    if (found == calls.end() || !skill || enemy.IsDead() || enemy.anim.IsInterruptedTransition())
        return;
    const ClipCall& call = found->second;
    if (call.side == ClipCall::Server && !enemy.session.IsServer()) return;
    if (call.side == ClipCall::Client && !enemy.session.IsClient()) return;
    call.run({enemy, *skill, event.argument});
}
