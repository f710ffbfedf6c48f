#pragma once
#include "engine/core/App.h"
#include "game/battle/fighters/Fairness.h"

// A client can pick what is not offered as often as it likes: the log hears of it once a minute.
struct InvalidPickLog {
    static void LogOnceAMinute(App& app) {
        InvalidPickLog& picks =
            app.Find<InvalidPickLog>() ? app.Get<InvalidPickLog>() : app.Provide<InvalidPickLog>();
        if (picks.throttle.TryAcquire(60, app.loop.clock.time, 0))
            app.log.LogError("服务端不包含，数据错误");
    }

    Throttle throttle;
};
