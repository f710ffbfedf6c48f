#include "game/battle/commands/Commands.h"

#include <algorithm>
#include <stdexcept>

#include "engine/net/NetSession.h"
#include "game/battle/commands/Command.h"
#include "game/battle/commands/Hand.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Rage.h"
#include "game/battle/fighters/Revival.h"
#include "game/battle/fighters/SureBlow.h"
#include "game/battle/fighters/Talk.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/LevelCharacter.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/snowballs/Snowballer.h"
#include "game/battle/treasures/Goods.h"
#include "game/battle/treasures/Treasures.h"
#include "game/data/Looks.h"

bool HasBegun(const BattlePeers& peers, int room) {
    return std::ranges::all_of(
        std::array{peers.server, peers.clients[0], peers.clients[1]}, [=](App* peer) {
            const auto* scene = peer ? peer->Find<BattleScene>() : nullptr;
            const bool isGone = !scene || (peer != peers.server && !scene->fighters.Me());
            return isGone || (scene->fighters.readyToBattle && scene->builtPass == room);
        });
}

static CommandAnswer Wait(Order& order) {
    const float seconds = order.Number("seconds");
    order.End();
    const Clock& clock = order.Any().loop.clock;
    return {{}, [&clock, until = clock.time + seconds] { return clock.time >= until - 1e-6; }};
}

// All players to a later room.
static CommandAnswer Start(Order& order) {
    static constexpr double patience = 15;
    const std::int32_t room = order.Whole("a room");
    order.End();
    App& server = order.Server();
    const BattleData& battle = server.Get<BattleData>();
    if (room <= battle.indexPass.Get())
        throw std::runtime_error("the battle is in room " + std::to_string(battle.indexPass.Get()) +
                                 " already, and goes on only");
    if (room >= static_cast<int>(battle.info.listPassID.size()))
        throw std::runtime_error("the last room is " +
                                 std::to_string(battle.info.listPassID.size() - 1));
    server.Get<BattleNetManager>().MoveOn(room);
    const double latest = server.loop.clock.time + patience;
    return {{}, [peers = order.peers, &server, latest, room] {
                if (server.loop.clock.time > latest)
                    throw std::runtime_error("the players do not get there");
                return HasBegun(peers, room);
            }};
}

static CommandAnswer Clear(Order& order) {
    order.End();
    auto& scene = order.Server().Get<BattleScene>();
    for (const Ref<Character>& enemy : scene.fighters.listEnemy)
        if (enemy) enemy->session.Despawn(enemy->object);
    scene.fighters.listEnemy.clear();
    scene.fighters.awaitsEnemy = true;
    return {};
}

// Points are given as seen from player 1, along the room's axes.
static glm::vec3 Place(Order& order) {
    const float x = order.Number("a distance to the right"), z = order.Number("one ahead");
    const BattleScene& scene = order.Any().Get<BattleScene>();
    if (!scene.fighters.P1)
        throw std::runtime_error("player 1, from whom places are counted, is not there");
    return scene.fighters.P1->transform.WorldPosition() + glm::vec3(x, 0, z);
}

// By all who have a player in the battle
static bool IsKnown(const BattlePeers& peers, NetId fighter) {
    return std::ranges::all_of(peers.clients, [fighter](const App* client) {
        const auto* fighters = client ? client->Find<Fighters>() : nullptr;
        return !fighters || !fighters->Me() || client->Get<NetSession>().Find<Character>(fighter);
    });
}

static CommandAnswer AddOneEnemy(Order& order) {
    const std::int32_t kind = order.Whole("the number of an enemy");
    const glm::vec3 place = Place(order);
    const std::string skill = order.AtEnd() ? "" : order.Word("the name of a skill");
    order.End();
    App& server = order.Server();
    const MonsterData* row = server.Get<Tables>().FindMonster(kind);
    if (!row) throw std::runtime_error("there is no enemy " + std::to_string(kind));
    if (row->melee == MonsterRole::PLAYERBOSS && !server.Get<BattleData>().GetPlayerBoss())
        throw std::runtime_error("nobody's equipment was given to the player boss");
    auto& scene = server.Get<BattleScene>();
    AddEnemy(scene.fighters, {kind, place, 180});
    auto& enemy = static_cast<Enemy&>(*scene.fighters.listEnemy.back());
    if (!skill.empty() && !enemy.brain.Plan(skill))
        throw std::runtime_error("it has no skill " + skill);
    return {{}, [peers = order.peers, id = enemy.net.Id(), latest = server.loop.clock.time + 1] {
                return IsKnown(peers, id) || peers.server->loop.clock.time > latest;
            }};
}

// "weapon19", or "suit19": all pieces of that number.
static void Wear(const Tables& tables, StructUser& user, const std::string& piece) {
    const std::size_t digits = std::min(piece.find_first_of("0123456789"), piece.size());
    const std::string kind = piece.substr(0, digits);
    const int id = std::atoi(piece.c_str() + digits);
    bool isThere = false;
    for (const records::Enumerator& slot : records::enumeratorsOf<ItemType>) {
        std::string name(slot.name);
        std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
        const auto type = static_cast<ItemType>(slot.value);
        if ((kind != "suit" && kind != name) || !tables.GetLook(id, type)) continue;
        static constexpr std::int32_t copies = 400;  // the highest level
        const LookItem item{.id = id, .count = copies, .typeItem = type};
        user.equipLook.Set(int(type), WithQuality(tables, item));
        isThere = true;
    }
    if (!isThere) throw std::runtime_error("there is no piece " + piece);
}

// In a player's clothes, but for the pieces and treasures that are named.
static CommandAnswer DressBoss(Order& order) {
    const FighterName who = order.Player();
    App& server = order.Server();
    const auto& tables = server.Get<Tables>();
    const StructUser& like = *order.AtServer(who).Wearer();
    auto boss = std::make_shared<StructUser>();
    boss->medal.Set(like.medal.Get());
    boss->profile = like.profile;
    boss->avatar = like.avatar;
    for (int slot = 0; slot < slots; ++slot) boss->equipLook.Set(slot, like.equipLook[slot]);
    std::vector<TreasureMeta> treasures;
    while (!order.AtEnd()) {
        const std::string word = order.Word("a piece or a treasure");
        const TreasureMeta* treasure = tables.FindTreasure(std::atoi(word.c_str()));
        treasure ? treasures.push_back(*treasure) : Wear(tables, *boss, word);
    }
    boss->pvpEnhanceTreasures.Set(std::move(treasures));
    for (App* peer : {order.peers.server, order.peers.clients[0], order.peers.clients[1]})
        if (peer) peer->Get<BattleData>().info.bosses = {boss};
    return {};
}

static CommandAnswer Still(Order& order) {
    const FighterName who = order.Fighter();
    const bool isStill = !order.TakesOff();
    order.End();
    order.DeciderOf(who);
    for (Character* fighter : order.Everywhere(who)) {
        fighter->LoseControl(ControlLoss::Command, isStill);
        fighter->agent.frozen = isStill;
        if (isStill) fighter->Walk(false);
    }
    return {};
}

// Whoever decides where it is tells the others.
static CommandAnswer Put(Order& order) {
    const FighterName who = order.Fighter();
    const glm::vec3 place = Place(order);
    const float yaw = order.AtEnd() ? 0 : order.Number("a heading in degrees");
    order.End();
    const bool isPlayer = who.text[0] == 'p';
    if (isPlayer && !order.Any().Get<Fighters>().level->ground.Nearest(place, 0.5f))
        throw std::runtime_error("there is no ground");
    order.DeciderOf(who);
    const glm::vec3 ahead =
        glm::angleAxis(glm::radians(yaw), glm::vec3(0, 1, 0)) * glm::vec3(0, 0, 1);
    for (Character* fighter : order.Everywhere(who)) {
        if (!fighter->net.IsOwned() && !fighter->session.IsServer()) continue;
        fighter->transform.SetWorld(place, fighter->transform.WorldRotation());
        fighter->transform.SetYaw(yaw);
        fighter->LookAt(place + ahead, Clock::step);  // in place of any turn that goes on
        fighter->SetServerTransform();
    }
    return {};
}

static Enemy& EnemyAt(const Order& order, const FighterName& who) {
    if (auto* enemy = dynamic_cast<Enemy*>(&order.AtServer(who))) return *enemy;
    throw std::runtime_error(who.text + " is no enemy");
}

static CommandAnswer PlanSkill(Order& order) {
    const FighterName who = order.Fighter();
    const std::string skill = order.Word("the name of a skill");
    order.End();
    if (!EnemyAt(order, who).brain.Plan(skill))
        throw std::runtime_error("it has no skill " + skill);
    return {};
}

static CommandAnswer CastHazard(Order& order) {
    const FighterName who = order.Fighter();
    const std::string hazard = order.Word("the name of a hazard");
    order.End();
    if (!EnemyAt(order, who).casts.Cast(hazard))
        throw std::runtime_error(who.text + " has nobody to aim at");
    return {};
}

static CommandAnswer SetHealth(Order& order) {
    const FighterName who = order.Fighter();
    const std::int32_t hp = order.Whole("a number of health points");
    order.End();
    if (hp < 0) throw std::runtime_error("nobody's health is below 0");
    Character& fighter = order.AtServer(who);
    const std::int32_t lost = fighter.hpState.Get().hp - hp;
    lost > 0 ? fighter.Take(lost, 0) : fighter.Heal(-lost, 0);
    return {};
}

static AttackType TypeOfBlow(const std::string& name) {
    for (const records::Enumerator& type : records::enumeratorsOf<AttackType>)
        if (type.name == name) return static_cast<AttackType>(type.value);
    throw std::runtime_error("there is no blow " + name);
}

// The client that sees it reports it, as any blow; the server takes it whatever reach and pace.
static CommandAnswer Hit(Order& order) {
    static constexpr double patience = 5;
    const FighterName attacker = order.Fighter(), defender = order.Fighter();
    const AttackType type = order.AtEnd() ? AttackType::NORMAL : TypeOfBlow(order.Word(""));
    order.End();
    const FighterName& witness = defender.text[0] == 'p' ? defender : attacker;
    if (witness.text[0] != 'p') {
        order.AtServer(attacker).ServerDamage(order.AtServer(defender), type);
        return {};
    }
    const App& client = order.ClientOf(witness);
    Character &striker = FighterAt(client, attacker), &struck = FighterAt(client, defender);
    if (!Lands({striker, struck, type})) return {};
    App* const judge = order.peers.server;  // on another machine, it judges this one too
    if (!judge || judge == &client) {
        striker.ClientDamage(struck, type);
        return {};
    }
    App& server = *judge;
    SureBlow& blow = server.Find<SureBlow>() ? server.Get<SureBlow>() : server.Provide<SureBlow>();
    blow = {attacker.id, {defender.id, type}};
    striker.ClientDamage(struck, type);
    const double latest = server.loop.clock.time + patience;
    return {{}, [&server, &blow, latest] {
                if (server.loop.clock.time > latest)
                    throw std::runtime_error("the server hears nothing of it");
                return blow.attacker == 0;
            }};
}

static CommandAnswer SetRage(Order& order) {
    const FighterName who = order.Fighter();
    const std::int32_t points = order.Whole("a number of rage points");
    order.End();
    Rage& rage = order.AtServer(who).rage;
    rage.Calm();
    rage.Gain(points - rage.mpState.Get().mp);
    return {};
}

static CommandAnswer Wake(Order& order) {
    const FighterName who = order.Player(), fallen = order.Player();
    order.End();
    Revival& revival = order.AtClient(who).revival;
    const Player* companion = revival.Fallen();
    if (!companion || companion->net.Id() != fallen.id)
        throw std::runtime_error(who.text + " cannot wake " + fallen.text +
                                 " now: it must have fallen close by, and no enemy be left");
    revival.ReviveClient();
    return {};
}

static CommandAnswer SetCoins(Order& order) {
    const FighterName who = order.Player();
    const std::int32_t coins = order.Whole("a number of coins");
    order.End();
    auto& player = static_cast<Player&>(order.AtServer(who));
    player.GainCoins(coins - player.attribute.final.coin);
    return {};
}

static CommandAnswer GiveBuff(Order& order) {
    const FighterName caster = order.Fighter(), who = order.Fighter();
    const std::int32_t id = order.Whole("the number of a buff");
    const std::int32_t count = order.AtEnd() ? 1 : order.Whole("how much of it");
    order.End();
    if (id < 1 || id > static_cast<int>(BuffNameType::ROT))
        throw std::runtime_error("there is no buff " + std::to_string(id));
    order.AtServer(who).buffs.Add(static_cast<BuffNameType>(id), count, order.AtServer(caster));
    return {};
}

static CommandAnswer GiveTreasure(Order& order) {
    const FighterName who = order.Player();
    const std::int32_t id = order.Whole("the number of a treasure");
    order.End();
    if (!order.Server().Get<Tables>().FindTreasure(id))
        throw std::runtime_error("there is no treasure " + std::to_string(id));
    static_cast<Player&>(order.AtServer(who)).treasures.Grant(id);
    return {};
}

static CommandAnswer Pick(Order& order) {
    const FighterName who = order.Player();
    const std::int32_t id = order.Whole("the number of a treasure");
    order.End();
    Player& player = order.AtClient(who);
    const bool isGood = std::ranges::count(player.goods.Offer(), id);
    if (!isGood && !std::ranges::count(player.treasures.Offer(), id))
        throw std::runtime_error(who.text + " is not offered " + std::to_string(id));
    isGood ? player.goods.Take(id) : player.treasures.Pick(id);
    return {};
}

static CommandAnswer GiveEnvelope(Order& order) {
    const FighterName who = order.Player();
    order.End();
    Snowballer* snowballer = static_cast<Player&>(order.AtServer(who)).snowballer;
    if (!snowballer) throw std::runtime_error("red envelopes fall among snowballs alone");
    snowballer->picked.Set(snowballer->picked.Get() + 1);
    return {};
}

static CommandAnswer Visit(Order& order) {
    const FighterName who = order.Player();
    order.End();
    App& client = order.ClientOf(who);
    const auto& people = client.Get<Fighters>().level->listNPC;
    if (people.empty()) throw std::runtime_error("nobody is there, and no chest");
    Hand& hand = Hand::Of(client);
    hand.host = *people.front()->Find<Transform>();
    return {{}, [&hand] { return !hand.host; }};
}

static CommandAnswer HoldStick(Order& order) {
    const FighterName who = order.Player();
    const float x = order.Number("how far right the stick is"), z = order.Number("how far up");
    order.End();
    Hand::Of(order.ClientOf(who)).stick = {x, 0, z};
    return {};
}

static CommandAnswer Play(Order& order) {
    const FighterName who = order.Player();
    const bool plays = !order.TakesOff();
    order.End();
    Hand& hand = Hand::Of(order.ClientOf(who));
    hand.plays = plays;
    hand.isWatched = !hand.isAlone;
    return {};
}

static CommandAnswer Say(Order& order) {
    const FighterName who = order.Player();
    order.AtClient(who).talk.Say(order.Rest());
    return {};
}

static CommandAnswer Quit(Order& order) {
    const FighterName who = order.Player();
    order.End();
    order.ClientOf(who).Get<BattleNetClient>().ForceQuit();
    return {};
}

static CommandAnswer TellAll(Order& order) {
    const App* peer = &order.Any();
    if (!order.AtEnd()) peer = &order.ClientOf(order.Player());
    order.End();
    return {Tell(*peer, order.Any()), {}};
}

static constexpr Command commands[] = {
    {"start", "ROOM", "on to that room, counted from 0, as if through the door", Start},
    {"clear", "", "no enemies; the room is won once one that came later has fallen", Clear},
    {"enemy", "KIND X Z [SKILL]", "one more, as seen from player 1, and its first attack",
     AddOneEnemy},
    {"boss", "[PLAYER] [PIECE...] [ID...]",
     "who the next enemy 141 is: that player, but for such as weapon19, and with treasures",
     DressBoss},
    {"still", "WHO [off]", "neither moves nor attacks", Still},
    {"put", "WHO X Z [YAW]", "stands there, as seen from player 1", Put},
    {"skill", "ENEMY NAME", "its next attack", PlanSkill},
    {"cast", "ENEMY HAZARD", "calls that up, such as Hens, whatever it can do itself", CastHazard},
    {"hp", "WHO COUNT", "its health, as if a blow or a heal had done it", SetHealth},
    {"hit", "WHO WHOM [KIND]", "a blow that lands, such as CRITICAL", Hit},
    {"rage", "WHO POINTS", "its rage, from 0 to 100", SetRage},
    {"wake", "PLAYER PLAYER", "the first wakes the second, who has fallen", Wake},
    {"buff", "WHO WHOM ID [COUNT]", "the first gives the second that buff", GiveBuff},
    {"treasure", "PLAYER ID", "that treasure, as if picked", GiveTreasure},
    {"pick", "PLAYER ID", "takes or buys that treasure from what it is offered", Pick},
    {"coin", "PLAYER COUNT", "its coins", SetCoins},
    {"envelope", "PLAYER", "what its next red envelope gives, with snowballs", GiveEnvelope},
    {"visit", "PLAYER", "walks up to whoever is there, or to the chest", Visit},
    {"stick", "PLAYER X Z", "holds the stick so; 0 0 lets go", HoldStick},
    {"bot", "PLAYER [off]", "plays by itself", Play},
    {"say", "PLAYER WORDS", "to its companion", Say},
    {"quit", "PLAYER", "leaves for good", Quit},
    {"wait", "SECONDS", "of the battle", Wait},
    {"tell", "[PLAYER]", "what the server has, or that player's client, as JSON", TellAll},
};

std::span<const Command> BattleCommands() { return commands; }
