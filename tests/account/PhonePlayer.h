#pragma once
#include "game/account/requests/SignInRequests.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "server/HttpServer.h"
#include "tests/account/HeadlessClient.h"
#include "tests/server/World.h"

// A phone that plays on a game server in the same thread.
struct PhonePlayer : HeadlessClient {
    // Connects to the game server, or to `proxy`, a server that forwards the requests to it.
    PhonePlayer(World& world, std::string name, HttpServer* proxy = nullptr)
        : HeadlessClient("http://127.0.0.1:" +
                         std::to_string(proxy ? proxy->Port() : world.server.Port())),
          world(world) {
        runAfterFrame = [&world, proxy] {
            world.server.Poll();
            if (proxy) proxy->Poll();
        };
        const std::string platformToken =
            PlatformToken("qq", name, world.settings.GetText("SignInKey"));
        const Response<LoginData> login = Await(api.Login(LoginType::QQ, name, platformToken));
        REQUIRE(login);
        storage.SetString("token", login.data.token);
        storage.SetString("userId", login.data.userId);
        StructProfile& profile =
            world.server.players.FindForUpdate(std::stoi(login.data.userId))->me.profile;
        profile.name = name;
        profile.welcome = 4;
        world.server.Commit();
        REQUIRE(Await(account.InfoMe()));
    }

    // Changes the account on the game server. Then the phone loads the changed account.
    template <class Change>
    void EditAccount(Change edit) {
        edit(world.server.players.FindForUpdate(data.me->userId)->me);
        world.server.Commit();
        REQUIRE(Await(account.InfoMe()));
    }

    void WaitUntilSynced() {
        while (!account.IsFullySynced()) Frame();
    }

    World& world;
};

// Returns the fields in which the phone's account differs from the game server's, one on each line.
// The second version first calls WaitUntilSynced.
std::string DifferenceFromServer(const HeadlessClient& phone, World& world);
inline std::string DifferenceFromServer(PhonePlayer& player) {
    player.WaitUntilSynced();
    return DifferenceFromServer(player, player.world);
}
