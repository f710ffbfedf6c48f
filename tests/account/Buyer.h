#pragma once
#include "game/data/GSubjects.h"
#include "game/platform/Sdks.h"
#include "game/platform/SimulatedHostApp.h"
#include "game/store/PayService.h"
#include "game/ui/Scenes.h"
#include "tests/account/PhonePlayer.h"

// A client that can make purchases. The test controls how the host app, which contains the game and
// collects the payments, responds to them.
template <class Player>
struct Buyer : Player {
    template <class... From>
    explicit Buyer(From&&... from) : Player(std::forward<From>(from)...) {
        this->app.template Provide<GSubjects>();
        this->app.template Provide<AnalyticsSdk>();
        if (!this->app.template Find<Scenes>()) {
            auto& scenes = this->app.template Provide<Scenes>(this->app);
            scenes.Register("MainScene", [](Object&) {});
            scenes.Load("MainScene");
        }
        platform.sendToHost = [this](const PlatformMessage& message) {
            if (message.messageId == PLATFORM_MESSAGE_APP_CONVERT_PURCHASE)
                return reportedPurchases.push_back(message.stringParam1);
            if (!hasPaymentApp) return;
            if constexpr (requires { this->world; })
                if (paymentResult == 0) this->world.ReportPayment(ParseOrderNumber(message));
            const int responseId = message.messageId + 1;
            this->app.loop.Delay(this->app, paymentDuration, [=, this, collected = paymentResult] {
                ReceivePaymentResult(responseId, collected);
            });
        };
    }

    void ReceivePaymentResult(int responseId, int result) {
        platform.OnMessage(R"({"MessageId":")" + std::to_string(responseId) + R"(","Param1":")" +
                           std::to_string(result) +
                           R"(","Param2":"0","Param3":"0","StringParam1":"",)"
                           R"("StringParam2":"","StringParam3":""})");
    }

    void Buy(const IapProduct& product, PaymentChannel channel) {
        payService.Buy(product, channel);
        for (int frame = 0; frame < 100; ++frame) this->Frame();
        CHECK(!this->shownMessages.isLoading);
    }

    Platform& platform = this->app.template Provide<Platform>(this->app);
    PayService& payService = this->app.template Provide<PayService>(this->app);
    bool hasPaymentApp = true;
    int paymentResult = 0;         // 0: paid, -2: cancelled by the player, others: errors
    double paymentDuration = 0.1;  // seconds until the host app responds
    std::vector<std::string> reportedPurchases;
};
