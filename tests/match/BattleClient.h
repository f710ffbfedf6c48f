#pragma once
#include <doctest/doctest.h>

#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/setup/MatchData.h"
#include "game/data/GSubjects.h"
#include "game/data/StructUser.h"
#include "game/match/Launch.h"
#include "tests/account/PhonePlayer.h"
#include "tests/match/HomeServices.h"

// A client without a screen that enters the battles that it finds.
struct BattleClient : PhonePlayer, HomeServices {
    BattleClient(World& world, const std::string& name, HttpServer* proxy = nullptr)
        : PhonePlayer(world, name, proxy), HomeServices(app, world.settings) {
        app.Provide<GSubjects>();
        scenes.Register("BattleScene",
                        [this](Object& scene) { BattleScene::Open(scene, AccessToBattle(app)); });
        // What the loading screen does when the app starts.
        const bool returnsToBattle =
            data.account.Get().canReturnToBattle && Await(PrepareReturnToBattle(app));
        scenes.Load(returnsToBattle ? "BattleScene" : "MainScene");
        while (!im.HasLogin()) Frame();
    }

    const BattleScene* GetBattleScene() const { return app.Find<BattleScene>(); }
};

struct BattleServerApp : App {  // provides what a BattleWorker needs
    BattleServerApp() {
        Provide<Data>();
        Provide<WallClock>();
        Provide<Web>(*this);
    }
};

inline bool HasMetCompanion(const BattleClient& client) {
    const BattleScene* battle = client.GetBattleScene();
    return battle && battle->fighters.Me() && battle->fighters.Friend();
}

// Runs the clients until the condition is true, in real time, because battles have their own
// threads. Returns false after about 20 seconds, or later on a busy machine.
inline bool PlayUntil(std::initializer_list<BattleClient*> clients,
                      std::function<bool()> condition) {
    for (int frames = 0; !condition(); ++frames) {
        if (frames == 5'000) return false;
        for (BattleClient* client : clients) client->Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    return true;
}

inline void MakeFriends(BattleClient& ann, BattleClient& bob) {
    REQUIRE(ann.Await(ann.api.Like(bob.data.me->userId)));
    REQUIRE(bob.Await(bob.api.Like(ann.data.me->userId)));
}

inline void InviteFriend(BattleClient& ann, BattleClient& bob, TeamPlayMode mode) {
    REQUIRE(ann.Await(ann.invites.InviteCreate(bob.data.me->userId, mode)));
    REQUIRE(
        PlayUntil({&ann, &bob}, [&] { return bob.invites.pendingInvitation.Get().has_value(); }));
}

inline void TeamUp(BattleClient& ann, BattleClient& bob) {
    InviteFriend(ann, bob, TeamPlayMode::PVE);
    bob.invites.InviteAccept(*bob.invites.pendingInvitation.Get());
    REQUIRE(PlayUntil({&ann, &bob}, [&] { return ann.invites.HasPaired(); }));
}
