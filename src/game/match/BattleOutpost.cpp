#include "game/match/BattleOutpost.h"

// Seconds
static constexpr double longestWait = 25;  // for a room; then we ask anew
static constexpr double rest = 1;          // after a failure

BattleOutpost::BattleOutpost(App& app, const Tables& tables, Place place)
    : app(app),
      place(std::move(place)),
      orders(app, this->place.server),
      reports(app, this->place.server),
      rooms(tables, this->place.address, this->place.port) {
    orders.secondsAllowed = longestWait;
    app.loop.Run(*this, TakeOrders());
}

void BattleOutpost::Frame() {
    for (BattleReport& report : rooms.TakeReports()) app.loop.Run(*this, Tell(std::move(report)));
    app.Frame();
}

Task<> BattleOutpost::TakeOrders() {
    const BattleOrderRequest ask{place.key, place.address, place.port};
    while (true) {
        co_await Until(app.loop, [this] { return place.port == 0 || rooms.Count() == 0; });
        const Outcome<BattleOrder> order = co_await orders.PostAsync(ask, Sender::Nobody);
        if (order)
            rooms.Open(order.data);
        else
            co_await Seconds(app.loop, rest);
    }
}

Task<> BattleOutpost::Tell(BattleReport report) {
    const BattleReportRequest ask{place.key, std::move(report)};
    while (true) {
        const Outcome<> heard = co_await reports.PostAsync(ask, Sender::Nobody);
        const bool isRefused = heard.ending == Ending::Refused && heard.code < 500;
        if (heard || isRefused) co_return;
        co_await Seconds(app.loop, rest);
    }
}
