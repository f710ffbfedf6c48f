#pragma once
#include "engine/core/Task.h"
#include "engine/records/Record.h"

// What the player is to pay for, in the words that the game server signs.
struct SignData {
    std::string mode = "goods", offerId;
    std::int32_t buyQuantity = 1, env = 0;
    std::string currencyType = "CNY";
    std::int32_t goodsPrice = 0;  // in fen
    std::string outTradeNo, productId;
    RECORD(SignData, mode, offerId, buyQuantity, env, currencyType, goodsPrice, outTradeNo,
           productId)
};

struct MiniPayment {
    std::string signData, paySig, signature;
};

// The app around a mini game, which signs in and collects money itself. A service of the app;
// phones have none.
class MiniContainer {
public:
    enum class Kind { Wechat, Douyin };

    explicit MiniContainer(Kind kind) : kind(kind) {}
    virtual ~MiniContainer() = default;

    virtual Task<std::string> Login() = 0;           // a code by which the game server asks it
    virtual Task<int> Pay(MiniPayment payment) = 0;  // 0 paid, -1 failed, -2 cancelled

    const Kind kind;
    bool isLiveStreaming =
        false;  // the player is showing the game to others, and may not pay meanwhile
};
