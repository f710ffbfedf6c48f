#pragma once
#include "engine/core/App.h"
#include "game/battle/fighters/LagCompensation.h"

// Logs when a client requests a treasure that it was not offered or that its player cannot afford.
// Does so at most once per minute, because a faulty client could send such requests all the time.
struct InvalidPickLog {
    static void LogPickOfUnofferedTreasure(App& app) {
        InvalidPickLog& pickLog =
            app.Find<InvalidPickLog>() ? app.Get<InvalidPickLog>() : app.Provide<InvalidPickLog>();
        if (pickLog.logThrottle.TryAcquire(60, app.loop.clock.time, 0))
            app.log.LogError("服务端不包含，数据错误");
    }

    Throttle logThrottle;
};
