#include "game/battle/run/BattleServices.h"

#include "game/battle/rooms/Trap.h"
#include "game/battle/run/BattleData.h"

BattleContent::BattleContent(const Tables& tables, const std::filesystem::path& share)
    : tables(tables),
      grids(share / "PassGrids.txt"),
      pieces(share / "RoomPieces.txt"),
      machines(share / "Machines.txt"),
      words(tables.GetSensitiveWords()) {
    machines.Get("player");
    for (const MonsterData& enemy : tables.GetMonsters()) machines.Get(std::to_string(enemy.id));
    for (const records::Enumerator& trap : records::enumeratorsOf<TrapKind>)
        pieces.Get("Trap" + std::string(trap.name));
}

// Stands for a service that others share.
template <class S>
struct Shared {
    const S& service;
    explicit Shared(const S& service) : service(service) {}
    operator S&() const { return const_cast<S&>(service); }
};

template <class S>
static void Lend(App& app, const S& service) {
    if (app.Find<S>() != &service) app.Provide<S, Shared<S>>(service);
}

BattleData& ProvideBattles(App& app, const BattleContent& content) {
    Lend(app, content.tables);
    Lend(app, content.grids);
    Lend(app, content.pieces);
    Lend(app, content.machines);
    Lend(app, content.words);
    app.Provide<MatchData>();
    app.Provide<Config>();
    return app.Provide<BattleData>(app);
}
