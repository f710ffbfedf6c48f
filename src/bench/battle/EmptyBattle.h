#pragma once
#include "engine/core/Share.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/BattleServices.h"

// The least that fighters need around them: a battle in which nothing happens.
class EmptyBattle {
public:
    // In rooms of one's choice, or as drawn
    EmptyBattle(App& app, int map = 1, std::vector<std::int32_t> rooms = {5})
        : scene(app.root.AddChild("scene")) {
        static const Tables tables(ShareFolder());
        static const BattleContent content(tables, ShareFolder());
        app.Provide<Data>(ModeType::REMOTECLIENT);
        BattleData& battle = ProvideBattles(app, content);
        auto& config = app.Get<Config>();
        config.willMock = true;
        config.levelMock = map;
        config.listMock = std::move(rooms);
        battle.Init({std::make_shared<StructUser>()});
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
