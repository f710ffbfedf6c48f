#include "game/battle/enemies/ClipCalls.h"

#include <algorithm>
#include <map>

#include "engine/anim/Machines.h"
#include "engine/net/NetSession.h"
#include "game/battle/enemies/Muzzles.h"
#include "game/battle/enemies/OddCalls.h"
#include "game/battle/enemies/Reach.h"
#include "game/battle/fighters/Durations.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleScene.h"

bool IsMeant(const Area& area, std::string_view shape) {
    static constexpr std::string_view shapes[] = {"circle", "box", "fan"};
    return shape.empty() || shape == shapes[area.kind];
}

static void Damage(const Moment& now) {
    const std::string shape = now.words.Done() ? "" : now.words.Next();
    const Spot from = now.enemy.transform;
    // Clients that have pushed it about may still have it there.
    const Spot before{now.enemy.trail.AMomentAgo(), now.enemy.transform.Yaw()};
    for (Player* player : now.enemy.fighters.Tested()) {
        const auto area = std::ranges::find_if(now.skill.areas, [&](const Area& one) {
            return IsMeant(one, shape) && Hits(one, from, *player);
        });
        if (area != now.skill.areas.end())
            now.enemy.ClientDamage(*player, now.enemy.Stroke(), {{*area, from}, {*area, before}});
    }
}

// A dash runs off once the wind-up is over, and takes its whole strike, or a share of it, for its
// full distance. A leap lands as the wind-up ends.
static void Dash(const Moment& now) {
    Brain& brain = now.enemy.brain;
    const std::optional<glm::vec3> goal = brain.Goal(now.skill.distance);
    if (!goal) return;
    now.enemy.LookAt(*goal, turnSeconds);
    const float way = glm::length(*goal - now.enemy.transform.WorldPosition());
    const float share = now.words.Done() ? 1 : now.words.Float();
    brain.Go({goal->x, goal->z, brain.Seconds(now.skill.preAttackTime),
              brain.Seconds(now.skill.attackTime) * share * way / now.skill.distance});
}

static void Leap(const Moment& now) {
    Brain& brain = now.enemy.brain;
    const std::optional<glm::vec3> goal = brain.Goal(now.skill.distance);
    if (!goal) return;
    now.enemy.LookAt(*goal, turnSeconds);
    brain.Go({goal->x, goal->z, 0, brain.Seconds(now.skill.preAttackTime)});
}

static void Cast(const Moment& now) {
    const std::vector<std::string>& casts = now.skill.casts;
    if (!now.words.Done()) return void(now.enemy.casts.Cast(now.words.Next()));
    const std::size_t chance = casts.size() > 1 ? now.enemy.scene.netRandom.GetValueWorld() : 0;
    now.enemy.casts.Cast(casts[chance % casts.size()]);
}

// [from MUZZLE] [at X Z] [turn DEGREES]: a shot from each muzzle of that name, along its yaw.
static std::vector<Spot> ShotsFrom(const Enemy& enemy, Words& words) {
    static constexpr float height = 1;
    const std::string muzzle = words.Take("from") ? words.Next() : "projectilePoint";
    std::vector<Spot> spots = MuzzlesOf(enemy, muzzle);
    const bool isElsewhere = words.Take("at");
    const float x = isElsewhere ? words.Float() : 0, z = isElsewhere ? words.Float() : 0;
    const float turn = words.Take("turn") ? words.Float() : 0;
    for (Spot& spot : spots) {
        if (isElsewhere) spot.place = {x, 0, z};
        spot.place.y = height;
        spot.ahead = glm::angleAxis(glm::radians(turn), glm::vec3(0, 1, 0)) * spot.ahead;
    }
    return spots;
}

static void CreateArrow(const Moment& now) {
    const std::string name = now.words.Next();
    const std::vector<Spot> spots = ShotsFrom(now.enemy, now.words);
    if (now.enemy.brain.Target()) now.enemy.casts.Cast(name, spots);
}

ToBeCast CastOf(const Enemy& enemy, const Skill& skill, const ClipEvent& event) {
    const bool isShot = event.handler == "CreateArrow";
    if (!isShot && event.handler != "Cast") return {};
    Words words(event.argument);
    if (words.Done() && skill.casts.size() != 1) return {};
    const Hazard& hazard =
        enemy.app.Get<Machines>().GetHazard(words.Done() ? skill.casts[0] : words.Next());
    if (isShot) return {&hazard, ShotsFrom(enemy, words)};
    if (hazard.place != Hazard::Caster) return {};
    return {&hazard, {SpotOf(enemy, hazard)}};
}

namespace {

struct ClipCall {
    enum Side { Server, Both };

    Side side;
    void (*run)(const Moment&);
};

}  // namespace

static const std::map<std::string_view, ClipCall> calls = {
    {"Damage", {ClipCall::Both, Damage}},
    {"DashServer", {ClipCall::Server, Dash}},
    {"LeapServer", {ClipCall::Server, Leap}},
    {"Cast", {ClipCall::Server, Cast}},
    {"CreateArrow", {ClipCall::Server, CreateArrow}},
    {"Forward", {ClipCall::Server, Forward}},
    {"Explode", {ClipCall::Server, Explode}},
    {"SpawnMini", {ClipCall::Server, SpawnMini}},
    {"Turn", {ClipCall::Server, Turn}},
    {"ThrowSword", {ClipCall::Server, ThrowSword}},
    {"ShadowTo", {ClipCall::Server, ShadowTo}},
    {"Staff", {ClipCall::Server, Staff}},
    {"Swing", {ClipCall::Server, Swing}},
};

void RunClipCall(Enemy& enemy, const ClipEvent& event) {
    const auto found = calls.find(event.handler);
    const Skill* skill = enemy.brain.Current();
    if (found == calls.end() || !skill || enemy.IsDead() || enemy.anim.IsInterruptedTransition())
        return;
    if (found->second.side == ClipCall::Server && !enemy.session.IsServer()) return;
    Words words(event.argument);
    found->second.run({enemy, *skill, words});
}
