#include <doctest/doctest.h>

#include "engine/anim/StateMachines.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitDetection.h"
#include "game/battle/fighters/Player.h"
#include "tests/battle/enemies/Ring.h"

namespace {

struct Strike {
    int kind;
    std::string skill;
    double windup, strike;  // duration of both phases, in seconds
    float ahead;            // distance from the player to the enemy
    double leaves;          // when the player steps aside, in seconds since the start of the windup
    float aside = 0, away = 0;  // how far the player steps to the side and back: just out of reach
};

struct Seen {
    double windup = 0, strike = 0;
    bool isHurt = false;
};

Seen Watch(Ring& ring, const Strike& strike, bool leaves) {
    auto& config = ring.host.app.Get<Config>();
    config.willEnemyAttack = true;
    Player& me = ring.Me();
    me.transform.position = ring.Scene().fighters.level->spawnPoints.positionP1;
    me.buffs.Clear();
    me.Heal(1000000, 0);
    const glm::vec3 start = me.transform.position;
    const WeakRef<Enemy> enemy = ring.Bring(strike.kind, start + glm::vec3(0, 0, strike.ahead));
    REQUIRE(enemy->brain.ForceNextSkill(strike.skill));
    Seen seen;
    const int before = me.hpState.Get().hp;
    for (int frame = 0; frame < 60 * 5; ++frame) {
        ring.host.app.Frame();
        if (!enemy) continue;  // some enemies die in their own attack
        const SkillStates state = enemy->brain.State();
        if (state == SkillStates::WILLATTACK) seen.windup += Clock::step;
        if (state == SkillStates::ATTACKING) seen.strike += Clock::step;
        // One attack is enough.
        if (state == SkillStates::ATTACKING) config.willEnemyAttack = false;
        if (leaves && seen.windup + seen.strike >= strike.leaves)
            me.transform.position = start + glm::vec3(strike.aside, 0, -strike.away);
    }
    seen.isHurt = me.hpState.Get().hp < before;
    return seen;
}

}  // namespace

TEST_CASE("every attack hits a player who stays, and misses one who leaves the warning zone") {
    const Strike strikes[] = {
        {101, "Dash", 1, 1, 3, 0.9, 1},
        {110, "Shoot", 1.2, 1, 6, 1.3, 0.8f},
        {114, "Dash", 0.75, 0.5, 3, 0.7, 0.8f},
        {132, "Shoot", 0.75, 0.75, 6, 0.8, 1.2f},
        {104, "Vertical", 0.75, 0.5, 3, 0.7, 1},
        {104, "Dash", 1, 0.5, 3, 0.9, 1.3f},
        {104, "Shoot", 1.2, 1, 6, 1.3, 1.1f},
        {104, "Horizontal", 1, 0.5, 3, 0.9, 0, 1.4f},
        {118, "Line", 1, 0.5, 6, 1.4, 4},
        {118, "Beam", 1, 2, 6, 0.9, 1.6f},
        {102, "Vertical", 0.8, 1, 3, 0.9, 1.2f},
        {111, "Beam", 1, 3, 6, 0.9, 0, 7},
        {121, "Sky", 1, 2, 3, 0.9, 1.8f},
        {116, "Combo", 0.5, 3.5, 3, 0.5, 0, 1.2f},
        {116, "Shoot", 0.75, 0.75, 6, 0.8, 1.1f},
        {116, "Horizontal", 0.9, 0.5, 3, 0.9, 0, 1.2f},
        {116, "Leap", 0.75, 0.5, 6, 0.7, 1.1f},
        {105, "Beam", 0.5, 2, 6, 0.5, 2.1f},
        {105, "Sphere", 1, 1, 6, 1.2, 0, 3.6f},
        {135, "Beam", 1.5, 2.5, 6, 1.4, 1.6f},
        {135, "Sphere", 1.5, 1, 6, 1.5, 0, 5.6f},
        {136, "Line", 1.5, 1, 6, 1.5, 3.6f},
        {137, "Line", 1, 2, 6, 1.5, 3.6f},
        {103, "Sphere", 1, 0.5, 2, 0.9, 0, 1.6f},
        {106, "Dash", 1.5, 0.5, 3, 1.4, 1.3f},
        {106, "Sphere", 0.5, 0.5, 1.5f, 0.4, 0, 0.9f},
        {100, "Shoot", 0.6, 0.6, 6, 0.6, 0.8f},
        {123, "Line", 1, 1, 3, 1.2, 4},
        {115, "Shoot", 0.75, 0.75, 6, 0.8, 1.1f},
        {115, "Horizontal", 0.75, 0.75, 3, 0.8, 0, 1.1f},
        {115, "Beam", 0.7, 2, 4, 0.6, 1.6f},
        {115, "Meteor", 1.5, 1.5, 6, 0.2, 9},
        {119, "Combo", 0.8, 2, 6, 0.8, 0, 6},
        {119, "Sky", 0.75, 3.25, 6, 0.9, 1.8f},
        {120, "Horizontal", 0.75, 0.75, 3, 0.8, 3},
        {120, "Leap", 1, 1, 5, 0.9, 2.3f},
        {127, "Horizontal", 0.75, 0.75, 2, 0.8, 0, 1.6f},
        {128, "Shadow", 0.5, 1.5, 6, 1, 3},
        {107, "Beam", 1, 3, 6, 0.9, 0.9f},
        {129, "Line", 1, 3, 6, 1, 2.6f},
        {117, "Sphere", 1.75, 0.5, 6, 1.7, 0, 3.2f},
        {117, "Leap", 1, 0.75, 6, 0.9, 6},
        {117, "Line", 1, 0.5, 6, 1.2, 7},
        {122, "Combo", 0.9, 2.75, 3, 0.9, 0, 2.2f},
        {122, "Shoot", 0.75, 0.75, 6, 0.8, 2.6f},
        {122, "Line", 0.5, 2, 6, 0.9, 2.4f},
        {140, "Dash1", 1.4, 0.8, 3, 1.3, 8},
        {140, "Sphere", 1.3, 0.75, 3, 1.3, 0, 1.8f},
        {140, "Horizontal", 1.2, 0.75, 6, 1.2, 4},
        {112, "Sphere", 0.5, 0.5, 3, 0.5, 0, 1.7f},
        {130, "Sphere", 1, 1, 6, 1, 0, 2.7f},
        {131, "Shadow", 0.6, 1, 3, 1.2, 1.2f},
        {134, "Shoot", 0.6, 1, 6, 0.6, 2.6f},
        {124, "Combo", 1, 3.1, 6, 1, 2.1f},
        {124, "Beam", 1.5, 2.5, 6, 1.6, 2.6f},
        {124, "Line", 1, 0.5, 6, 1.2, 4},
        {125, "Line", 1, 1.5, 8, 1.2, 4.1f},
        {125, "Sphere", 0.75, 2, 6, 0.8, 0, 8.6f},
    };
    Ring ring;
    for (const Strike& strike : strikes) {
        CAPTURE(strike.kind);
        CAPTURE(strike.skill);
        const Seen stays = Watch(ring, strike, false);
        CHECK(stays.isHurt);
        CHECK(!Watch(ring, strike, true).isHurt);
        CHECK(stays.windup == doctest::Approx(strike.windup).epsilon(0.05));
        if (strike.kind != 112) CHECK(stays.strike == doctest::Approx(strike.strike).epsilon(0.05));
    }
    CHECK(ring.host.failures == "");
}

TEST_CASE("some enemies burn players, and the snake petrifies them") {
    const struct {
        int kind;
        const char* skill;
        float ahead;
        BuffNameType buff;
        int count;
        bool isHurt;
    } rows[] = {{122, "Line", 6, BuffNameType::FIRE, 1, true},
                {100, "Shoot", 6, BuffNameType::FIRE, 3, true},
                {133, "Horizontal", 4, BuffNameType::STONE, 1, false}};
    for (const auto& row : rows) {
        CAPTURE(row.kind);
        Ring ring;
        Player& me = ring.Me();
        const glm::vec3 place = me.transform.position + glm::vec3(0, 0, row.ahead);
        Enemy& enemy = ring.Bring(row.kind, place);
        REQUIRE(enemy.brain.ForceNextSkill(row.skill));
        const int before = me.hpState.Get().hp;
        const BuffState* buff = nullptr;
        for (int frame = 0; frame < 60 * 5 && !buff; ++frame) {
            ring.host.app.Frame();
            buff = me.buffs.Find(row.buff);
        }
        REQUIRE(buff);
        CHECK(buff->count <= row.count);
        // The count falls every second, perhaps just now.
        CHECK(buff->count >= std::max(row.count - 1, 1));
        CHECK((me.hpState.Get().hp < before) == row.isHurt);
    }
}

TEST_CASE("each hand of the giant can hit players, but leaves safe ground") {
    Ring ring(1, 32);
    Player& me = ring.Me();
    for (const char* name : {"GiantHands1", "GiantHands2", "GiantHands3"}) {
        CAPTURE(std::string(name));
        const std::vector<HitArea>& hands =
            ring.host.app.Get<StateMachines>().GetHazard(name).areas;
        std::vector<int> reached(hands.size());
        bool isSpared = false;
        for (float x = 0; x <= 12; x += 0.5f) {
            me.transform.position = {x, 0, -15};
            bool isHit = false;
            for (std::size_t i = 0; i < hands.size(); ++i) {
                if (!IsInHitArea(hands[i], AttackOrigin(glm::vec3(0), 0), me)) continue;
                ++reached[i];
                isHit = true;
            }
            isSpared |= !isHit;
        }
        for (const int places : reached) CHECK(places > 0);
        CHECK(isSpared);
    }
}

// Returns how much health a player loses in a minute at this distance from the boss's body. The
// player is healed in every frame.
static int HurtBeside(int kind, int map, int room, float away) {
    Ring ring(map, room);
    Player& me = ring.Me();
    const Enemy& boss = ring.Bring(kind, me.transform.position + glm::vec3(0, 0, 5));
    int lost = 0;
    for (int frame = 0; frame < 60 * 60; ++frame) {
        const glm::vec3 at = boss.transform.position * glm::vec3(1, 0, 1);
        me.transform.position = at - glm::vec3(0, 0, boss.BodyRadius() + away);
        me.Heal(1000000, 0);
        const int before = me.hpState.Get().hp;
        ring.host.app.Frame();
        lost += before - me.hpState.Get().hp;
    }
    return lost;
}

TEST_CASE("players near a dragon's feet take as much damage as others") {
    const struct { int kind, map, room; } dragons[] = {{119, 3, 16}, {125, 5, 31}};
    for (const auto& [kind, map, room] : dragons) {
        CAPTURE(kind);
        const int stepsAway = HurtBeside(kind, map, room, 5);
        // A negative distance is inside the boss's body, where players can walk.
        for (const float away : {-1.5f, -1.0f, 0.5f}) {
            CAPTURE(away);
            CHECK(HurtBeside(kind, map, room, away) > 0.7f * static_cast<float>(stepsAway));
        }
    }
}
