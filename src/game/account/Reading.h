#pragma once
#include "game/account/Api.h"

// Asks for what a page shows. One lost answer shall not leave it empty, so it is asked for again.
template <class Request, class... Fields>
auto Read(App& app, Fields... fields) {
    const Request ask{std::move(fields)...};
    return app.Get<Api>().Insist(ask);
}
