#include <doctest/doctest.h>

#include <set>

#include "bench/battle/Battle.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/LevelCharacter.h"

namespace {

// One player alone in a wide room, who stands still.
struct Ring {
    Ring() : host(ModeType::HOST, 1) {
        host.walks = host.endsFights = false;
        auto& config = host.app.Get<Config>();
        config.willMock = true;
        config.levelMock = 1;
        config.listMock = {18, 12};
        host.app.Get<BattleData>().Init({host.app.Get<Data>().me});
        host.Enter({});
        host.app.Frame();
    }

    Player& Me() const { return *host.Me(); }
    BattleScene& Scene() const { return host.app.Get<BattleScene>(); }

    Enemy& Bring(int kind, glm::vec3 place) {
        BattleScene& scene = Scene();
        for (const Ref<Character>& enemy : std::vector(scene.listEnemy))
            if (enemy) enemy->session.Despawn(enemy->object);
        scene.listEnemy.clear();
        AddEnemy(scene, {kind, place, 180});
        return static_cast<Enemy&>(*scene.listEnemy[0]);
    }

    Peer host;
};

}  // namespace

TEST_CASE("x") {
    Ring ring;
    const auto& grid = ring.Scene().level->site.grid;
    std::string text;
    for (const auto& row : grid.rows) {
        for (int code : row) text += std::to_string(code) + " ";
        text += "\n";
    }
    MESSAGE(text, ring.Me().transform.position.x, " ", ring.Me().transform.position.z);
    const Machines& machines = ring.host.app.Get<Machines>();
    std::string story;
    for (const MonsterData& row : ring.host.app.Get<Tables>().GetMonsters()) {
        const Machine& machine = machines.Get(std::to_string(row.id));
        std::set<std::string> done;
        for (const Skill& skill : machine.skills) {
            if (!done.insert(skill.name).second) continue;
            for (float distance : {1.5f, 3.f, 6.f, 12.f}) {
                if (skill.skillRange && distance > *skill.skillRange) continue;
                Player& me = ring.Me();
                me.transform.position = ring.Scene().level->starts.positionP1;
                me.Heal(100000, 0);
                Enemy& enemy = ring.Bring(row.id, me.transform.position + glm::vec3(0, 0, distance));
                ring.host.app.Get<Config>().willEnemyAttack = true;
                enemy.brain.Plan(skill.name);
                const int before = me.hpState.Get().hp;
                double hurtAt = -1, start = -1;
                std::string last;
                for (int frame = 0; frame < 60 * 9; ++frame) {
                    ring.host.app.Frame();
                    const double now = ring.host.app.loop.clock.time;
                    if (enemy.brain.Doing() != last) {
                        last = enemy.brain.Doing();
                        if (last == "windup " + skill.name && start < 0) start = now;
                        if (last == "strike " + skill.name)
                            ring.host.app.Get<Config>().willEnemyAttack = false;
                    }
                    if (hurtAt < 0 && me.hpState.Get().hp < before) hurtAt = now - start;
                }
                char line[99];
                std::snprintf(line, 99, "%d %s %.1f: %.2f\n", row.id, skill.name.c_str(), distance,
                              start < 0 ? -9 : hurtAt);
                story += line;
            }
        }
    }
    MESSAGE(story, ring.host.failures);
}
