#pragma once
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"

// The least that fighters need around them: a battle in which nothing happens.
class EmptyBattle {
public:
    // In rooms of one's choice, or as drawn
    EmptyBattle(App& app, int map = 1, std::vector<std::int32_t> rooms = {5})
        : scene(app.root.AddChild("scene")) {
        if (!app.Find<Tables>()) app.Provide<Tables>(SHARE);
        app.Provide<Data>(ModeType::REMOTECLIENT);
        app.Provide<MatchData>();
        auto& config = app.Provide<Config>();
        config.willMock = true;
        config.levelMock = map;
        config.listMock = std::move(rooms);
        app.Provide<PassGrids>(SHARE "/PassGrids.txt");
        app.Provide<BattleData>(app).Init({std::make_shared<StructUser>()});
        app.ProvideIn<NetSession>(scene).StartAs(NetRole::Host);
        app.ProvideIn<BattleScene>(scene, BattleAccess{});
    }

    Character& Add(std::string tag, glm::vec3 place = {}, const Machine* machine = nullptr) {
        Object& object = scene.AddChild(tag);
        object.tag = tag;
        object.Add<NetObject>(*scene.Find<NetSession>());
        object.Add<Transform>(place);
        if (machine) object.Add<Animator>(*machine);
        Character& character = object.Add<Character>();
        character.hpState.Set({100});
        return character;
    }

    Object& scene;
};
