#pragma once
#include "engine/core/App.h"
#include "game/battle/fighters/Fairness.h"

// A client can pick what is not offered as often as it likes: the log hears of it once a minute.
struct WrongPicks {
    static void Note(App& app) {
        WrongPicks& picks =
            app.Find<WrongPicks>() ? app.Get<WrongPicks>() : app.Provide<WrongPicks>();
        if (picks.pace.Allows(60, app.loop.clock.time, 0))
            app.log.LogError("服务端不包含，数据错误");
    }

    Pace pace;
};
