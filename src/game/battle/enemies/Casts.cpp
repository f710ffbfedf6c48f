#include "game/battle/enemies/Casts.h"

#include <algorithm>

#include "engine/anim/Machines.h"
#include "engine/core/Rounding.h"
#include "engine/net/NetSession.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Muzzles.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Durations.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleScene.h"

static constexpr int cell = 3;

static Landing At(const Spot& spot) {
    return {spot.place.x, spot.place.y, spot.place.z,
            glm::degrees(std::atan2(spot.ahead.x, spot.ahead.z))};
}

// Floor around the target, no cell twice.
static std::vector<Landing> DrawCells(BattleScene& scene, const Hazard& hazard, glm::vec3 target) {
    const PassGrid& grid = scene.fighters.level->site.grid;
    const int column = static_cast<int>(std::lround(target.x / cell));
    const int row = static_cast<int>(std::lround(-target.z / cell));
    std::vector<Landing> free, drawn;
    for (int y = row - hazard.range; y <= row + hazard.range; ++y)
        for (int x = column - hazard.range; x <= column + hazard.range; ++x)
            if (const int code = grid.At(x, y); code >= Cell::Floor && code <= Cell::StartP2)
                free.push_back({static_cast<float>(x * cell), 0, static_cast<float>(-y * cell)});
    for (int i = 0; i < hazard.count && !free.empty(); ++i) {
        const std::size_t chance = scene.netRandom.GetValueWorld() - 1;  // of 100
        const auto taken = free.begin() + static_cast<std::ptrdiff_t>(chance * free.size() / 100);
        drawn.push_back(*taken);
        free.erase(taken);
    }
    return drawn;
}

Spot SpotOf(const Enemy& caster, const Hazard& hazard) {
    Spot spot = MuzzleOf(caster, hazard.muzzle);
    if (const Character* target = hazard.isAimed ? caster.brain.Target() : nullptr) {
        const glm::vec3 way = target->transform.WorldPosition() - spot.place;
        if (way.x != 0 || way.z != 0) spot.ahead = glm::normalize(way * glm::vec3(1, 0, 1));
    }
    spot.place += spot.ahead * hazard.ahead;
    return spot;
}

std::vector<Landing> Casts::PlacesOf(const Hazard& hazard) const {
    if (hazard.place == Hazard::World) return {{}};
    if (hazard.place == Hazard::Caster) return {At(SpotOf(enemy, hazard))};
    const Character* target = enemy.brain.Target();
    if (!target) return {};
    const glm::vec3 at = target->transform.WorldPosition();
    if (hazard.place == Hazard::Target) return {At({at, 0})};
    return DrawCells(enemy.scene, hazard, at);
}

bool Casts::Cast(const std::string& name) {
    const std::vector<Landing> places = PlacesOf(app.Get<Machines>().GetHazard(name));
    if (!places.empty()) Tell(name, places);
    return !places.empty();
}

void Casts::Cast(const std::string& name, const std::vector<Spot>& from) {
    std::vector<Landing> places;
    for (const Spot& spot : from) places.push_back(At(spot));
    Tell(name, places);
}

void Casts::Run(const std::string& name, glm::vec3 from, glm::vec3 to, float after, float seconds) {
    const glm::vec3 way = to - from;
    Tell(name, {{from.x, from.y, from.z, glm::degrees(std::atan2(way.x, way.z)), glm::length(way),
                 seconds, after}});
}

void Casts::Tell(const std::string& name, const std::vector<Landing>& places) {
    castAt[name] = app.loop.clock.time;
    if (!session.IsHost()) Begin(name, places);
    CastClientRpc(name, places);
}

void Casts::SendTo(ClientId client) {
    for (const auto& object : enemy.fighters.level->object.Children()) {
        const auto* running = object->Find<RunningHazard>();
        if (!running || running->caster.Get() != &enemy || running->IsOver()) continue;
        // A shot turns as it goes on.
        const glm::vec3 from =
            running->hazard.isShot ? running->transform.position : running->start;
        CastClientRpc.To(client, running->hazard.name,
                         {{from.x, from.y, from.z, running->transform.Yaw(), running->distance,
                           running->seconds, running->after, running->Age()}});
    }
}

bool Casts::HasCast(double since) const {
    return std::ranges::any_of(castAt, [=](const auto& cast) { return cast.second > since; });
}

// A client may only tell what can have happened.
void Casts::GiveBuff(ClientId sender, std::string name) {
    const auto cast = castAt.find(name);
    if (cast == castAt.end() || enemy.IsDead()) return;
    const Hazard& hazard = app.Get<Machines>().GetHazard(name);
    if (hazard.isHarmless || app.loop.clock.time > cast->second + hazard.until + newsTakes) return;
    const auto& players = enemy.fighters.listPlayer;
    const auto met = std::ranges::find_if(
        players, [sender](const Player* player) { return player->net.Owner() == sender; });
    if (met == players.end() || (*met)->IsDead()) return;
    Give(hazard, **met);
}

void Casts::Give(const Hazard& hazard, Player& player) {
    const float count = static_cast<float>(enemy.attribute.final.attack) * hazard.share;
    for (const records::Enumerator& buff : records::enumeratorsOf<BuffNameType>)
        if (buff.name == hazard.gives)
            player.buffs.Add(static_cast<BuffNameType>(buff.value), std::max(1, Rounded(count)),
                             enemy);
}

void Casts::Begin(std::string name, std::vector<Landing> places) {
    const auto& hazards = app.Get<Machines>().Hazards();
    const auto found = hazards.find(name);
    if (found == hazards.end() || enemy.IsDead()) return;
    for (const Landing& place : places) {
        const float age = place.age + static_cast<float>(session.NewsAge());
        Object& object = enemy.fighters.level->object.AddChild(name);
        object.Add<Transform>(glm::vec3(place.x, place.y, place.z)).SetYaw(place.yaw);
        auto& running = object.Add<RunningHazard>(enemy, found->second, age);
        running.isHeard = age == 0 && &place == &places.front();
        if (found->second.place == Hazard::Caster) running.announced = enemy.brain.Elapsed();
        if (place.seconds > 0) {
            running.distance = place.distance;
            running.seconds = place.seconds;
            running.after = place.after;
        }
        cast.Emit(running);
    }
}
