#pragma once
#include "engine/core/Task.h"
#include "engine/records/Record.h"

// A purchase for which the player has to pay. The container receives it as JSON, with the names of
// the fields as keys.
struct SignData {
    std::string mode = "goods";  // kind of purchase; the game always sends "goods"
    std::string offerId;         // always empty
    std::int32_t buyQuantity = 1;
    std::int32_t env = 0;  // payment environment; the game always sends 0
    std::string currencyType = "CNY";
    std::int32_t goodsPrice = 0;  // in fen
    std::string outTradeNo;       // order number
    std::string productId;
    RECORD(SignData, mode, offerId, buyQuantity, env, currencyType, goodsPrice, outTradeNo,
           productId)
};

struct MiniGamePayment {
    std::string signData;  // the order: a SignData as JSON
    // Signatures of the payment and of the player's session.
    std::string paySig;
    std::string signature;
};

// The app in which a mini game runs. It signs players in and handles payments itself.
class MiniContainer {
public:
    enum class Kind { Wechat, Douyin };

    explicit MiniContainer(Kind kind) : kind(kind) {}
    virtual ~MiniContainer() = default;

    // Returns a code with which the game server identifies the player.
    virtual Task<std::string> Login() = 0;
    // Opens the payment. Returns 0 if the player has paid, -1 if it has failed, -2 if the player
    // has cancelled.
    virtual Task<int> Pay(MiniGamePayment payment) = 0;

    const Kind kind;
    // True while the player streams the game live. The client does not set this yet.
    bool isLiveStreaming = false;
};
