#pragma once
#include <ranges>

#include "engine/anim/StateMachines.h"
#include "engine/core/ResourceFolder.h"
#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "engine/sound/Audio.h"
#include "game/account/Account.h"
#include "game/battle/run/view/GraphicsServices.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/guild/GuildService.h"
#include "game/ranks/SeasonalRankService.h"
#include "tests/server/World.h"
#include "tests/ui/GamePhone.h"

// A client with a screen, and the game server to which it is connected.
struct OnlinePhone : GamePhone {
    OnlinePhone() {
        app.Get<AssetGroups>().InitDependence();
        RegisterGraphicsServices(app);
        storage.SetString("token", ann.token);
        storage.SetString("userId", std::to_string(ann.id));
        ReloadAccount();
    }

    void WaitFor(const std::function<bool()>& condition, int line = __builtin_LINE()) {
        CAPTURE(line);
        for (int frame = 0; frame < 100'000 && !condition(); ++frame) {
            app.RunFrame();
            world.server.Poll();
        }
        REQUIRE(condition());
    }
    void ReloadAccount() {
        Task<Response<>> reload = app.Get<Account>().InfoMe();
        WaitFor([&] { return reload.IsDone(); });
        REQUIRE(data.me);
    }
    const Rect& FindElement(std::string_view dialog, std::string_view path) {
        const Object* element = root.object.Child(dialog);
        for (const auto name : std::views::split(path, '/'))
            if (element) element = element->Child(std::string_view(name.begin(), name.end()));
        REQUIRE(element);
        return *element->Find<Rect>();
    }
    bool ShowsToast(std::string_view expected) const {
        const Object* toasts = app.root.Child("toasts");
        return toasts && toasts->Child("Toast")->Child("text")->Find<Label>()->text == expected;
    }

    World world;
    TestPlayer ann{world, "ann"};
    Data& data = app.Provide<Data>();
    Storage& storage = app.Provide<Storage>(world.folder.path / "phone", app.log);
    GPlayerPrefs& prefs = app.Provide<GPlayerPrefs>(storage, data);
    const Tables& tables = app.Provide<Tables>(ShippedTables());
    WallClock& time = app.Provide<WallClock>();
    Web& web = app.Provide<Web>(app);
    Api& api = app.Provide<Api>(app, "http://127.0.0.1:" + std::to_string(world.server.Port()));
    Account& account = app.Provide<Account>(app);
    GuildService& guild = app.Provide<GuildService>(app);
    SeasonalRankService& season = app.Provide<SeasonalRankService>(app);
    Audio& audio = app.Provide<Audio>(app.Provide<AudioMixer>(), app.Get<AssetGroups>());
    StateMachines& machines = app.Provide<StateMachines>(ResourceFolder() / "Machines.txt");
};
