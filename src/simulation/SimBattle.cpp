#include "simulation/SimBattle.h"

#include "engine/core/ResourceFolder.h"
#include "engine/net/NetSession.h"
#include "engine/net/UdpSocket.h"
#include "game/battle/commands/Bot.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/run/BattleServices.h"
#include "game/data/UserData.h"

static const BattleContent& TheContent() {
    static const Tables tables(ResourceFolder(), true);
    static const BattleContent content(tables, ResourceFolder());
    return content;
}

// Kills all enemies three seconds after each room starts.
struct EnemyKiller : Component {
    using Component::Component;

    void Start() override {
        app.Get<BattleNetManager>().passStarted.Listen(*this, [this] {
            app.loop.Delay(*this, 3, [this] {
                for (const WeakRef<Character>& enemy : app.Get<Fighters>().listEnemy)
                    if (enemy) enemy->TakeDamage(enemy->hpState.Get().hp, 0);
            });
        });
    }
};

const Tables& BattleTables() { return TheContent().tables; }

SimPeer::SimPeer(ModeType mode, std::int32_t userId, const SimOptions& setup)
    : isAutoPlaying(setup.bots), killsEnemies(setup.killsEnemies) {
    app.log.write = [this](std::string_view line) { failures += std::string(line) + "\n"; };
    const Tables& tables = BattleTables();
    const auto made = [&](const SimOptions::SimPlayer& guest) {
        return UserDataNormalize(tables, guest.user, guest.loadout);
    };
    auto& me = app.Provide<Data>().me;
    me = std::make_shared<StructUser>();
    me->userId = userId;
    BattleData& battle = RegisterBattleServices(app, TheContent());
    app.Get<MatchData>().info = {.seed = setup.seed, .mode = setup.mode};
    auto& config = app.Get<Config>();
    config.willMock = setup.map > 0;
    config.levelMock = setup.map;

    const Role role{mode};
    BattleParticipants room{.userDataP1 = made(setup.guests.at(0))};
    if (setup.guests.size() > 1 && !role.IsHostOrHostStory())
        room.userDataP2 = made(setup.guests[1]);
    if (setup.boss) room.bosses = {made(*setup.boss)};
    battle.Init(std::move(room), role, setup.story);
    if (setup.level > 0) battle.info.levelMap = setup.level;
}

Player* SimPeer::Me() const { return app.Get<Fighters>().Me(); }

void SimPeer::JoinBattle(ConnectionSettings access) {
    BattleScene& scene = BattleScene::Open(app.root.AddChild("BattleScene"), std::move(access));
    scene.messageShown.Listen(app, [this](const std::string& words) { messages += words + "\n"; });
    scene.toast.Watch(app, [this](const BattleToast& toast) { messages += toast.text + "\n"; });
    const Role role = scene.fighters.role;
    if (role.IsServerOrHost() && killsEnemies) scene.object.Add<EnemyKiller>();
    if (isAutoPlaying && !role.IsLocalOrRemoteServer()) Bot::Of(app).isAutoPlaying = true;
}

SimBattle::SimBattle(const NetworkConditions& conditions, std::uint64_t seed, SimOptions wanted)
    : setup(std::move(wanted)),
      network(std::in_place, conditions, seed),
      server(ModeType::REMOTESERVER, 0, setup) {
    server.JoinBattle(MakeConnectionSettings(server, Secrets()));
}

SimBattle::SimBattle(Sockets, SimOptions wanted)
    : setup(std::move(wanted)), server(ModeType::REMOTESERVER, 0, setup) {
    address = *Net::ParseAddress("127.0.0.1", 0);
    server.JoinBattle(MakeConnectionSettings(server, Secrets()));
    address.port = server.port;
}

std::map<std::int32_t, std::string> SimBattle::Secrets() const {
    static constexpr const char* words[] = {"first", "second"};
    std::map<std::int32_t, std::string> secrets;
    for (const SimOptions::SimPlayer& guest : setup.guests)
        secrets[guest.user.profile.user] = words[secrets.size()];
    return secrets;
}

ConnectionSettings SimBattle::MakeConnectionSettings(SimPeer& peer,
                                                     std::map<std::int32_t, std::string> known,
                                                     const Net::ProtocolVersion& edition) {
    const auto open = [this,
                       &peer](const Net::Address& local) -> std::unique_ptr<Net::DatagramSocket> {
        if (!network) {
            auto socket = std::make_unique<Net::UdpSocket>(local);
            peer.port = socket->LocalPort();
            return socket;
        }
        peer.port = local.port ? local.port : ++lastPort;
        network->cables[peer.port].isCut = peer.isUnplugged;
        return network->Open(peer.port);
    };
    return {open, address, edition, std::move(known)};
}

SimPeer& SimBattle::Join(std::int32_t userId) { return Join(userId, Secrets().at(userId)); }

SimPeer& SimBattle::Join(std::int32_t userId, std::string secret,
                         const Net::ProtocolVersion& edition) {
    SimPeer& client = clients.emplace_back(ModeType::REMOTECLIENT, userId, setup);
    client.JoinBattle(MakeConnectionSettings(client, {{userId, std::move(secret)}}, edition));
    return client;
}

void SimBattle::Run(double seconds) {
    for (double left = seconds; left > 0; left -= Clock::step) {
        server.app.Frame();
        RunClients();
    }
}

void SimBattle::RunUntil(const std::function<bool()>& due, double timeout) {
    for (double left = timeout; !due() && left > 0; left -= Clock::step) Run(Clock::step);
}

void SimBattle::RunClients() {
    for (SimPeer& client : clients) client.app.Frame();
    if (network) network->now += Clock::step;
}

void SimBattle::SetTimeScale(double pace) {
    const auto set = [pace](App& peer) {
        peer.loop.clock.scale = pace;
        peer.Get<BattleScene>().object.SetActive(pace > 0);
    };
    set(server.app);
    for (SimPeer& client : clients) set(client.app);
}

void SimBattle::SetUnplugged(SimPeer& peer, bool isCut) {
    peer.isUnplugged = isCut;
    network->cables[peer.port].isCut = isCut;
}

std::string SimBattle::FindDesync() {
    SetTimeScale(0);
    Run(2);
    SetTimeScale(1);
    const auto& session = server.app.Get<NetSession>();
    for (const SimPeer& client : clients) {
        if (!client.Me()) continue;
        const std::string found = session.DifferenceTo(client.app.Get<NetSession>());
        if (!found.empty()) return found;
    }
    return {};
}

BattlePeers SimBattle::Peers() {
    BattlePeers peers{&server.app};
    for (SimPeer& client : clients) {
        const bool isFirst = client.app.Get<Data>().me->userId == setup.guests[0].user.profile.user;
        peers.clients[isFirst ? 0 : 1] = &client.app;
    }
    return peers;
}
