#include "game/battle/run/BattleNetClient.h"

#include "engine/net/NetSession.h"
#include "engine/net/ReliableTransport.h"
#include "game/battle/duel/SnowBallMap.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Revival.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetBridge.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/RunEnding.h"
#include "game/data/Data.h"

static constexpr double patience = 4;        // seconds, with one attempt
static constexpr double farewell = 2;        // seconds, until a silent server has to do without
static constexpr int reconnectSeconds = 15;  // in which the player may try, since the loss
static constexpr auto tooLate = "连接超时，游戏已关闭";

BattleNetClient::BattleNetClient(Object& object)
    : Component(object), scene(app.Get<BattleScene>()), session(app.Get<NetSession>()) {}

void BattleNetClient::Begin() {
    scene.fighters.hasQuitFriend.Watch(*this, [this](bool has) { willTellQuit = has; });
    if (scene.fighters.role.IsHostOrHostStory()) return;
    session.connected.Listen(*this, [this](ClientId) { OnConnected(); });
    session.disconnected.Listen(*this,
                                [this](ClientId, const Net::News& news) { OnDisconnected(news); });
    session.failed.Listen(*this, [this](const std::string& why) { app.log.LogError(why); });
    Connect();
}

void BattleNetClient::Connect() {
    const BattleAccess& access = scene.access;
    const auto& [userId, secret] = *access.secrets.begin();
    const Net::Ticket ticket{static_cast<std::uint64_t>(userId), Net::KeyOf(secret),
                             access.edition};
    session.StartAs(NetRole::Client, std::make_shared<Net::ReliableTransport>(
                                         access.openPort({}), access.address, ticket, Now()));
}

void BattleNetClient::Reconnect() {
    loading.Set("重连中");
    triedAt = Now();
    Connect();
}

void BattleNetClient::OnConnected() {
    if (lostAt) alert.Set({});
    triedAt.reset();
    lostAt.reset();
    willReconnect = false;
    retries = 1;
    loading.Set("");
}

static const char* WordsFor(Net::Reason reason) {
    switch (reason) {
        case Net::Reason::OtherBuild:
        case Net::Reason::OtherContent:
            return "游戏版本太低啦，快去升级！";
        case Net::Reason::Replaced:
            return "你的账号在别的地方登录啦。";
        default:
            return "连接失败……";
    }
}

void BattleNetClient::OnDisconnected(const Net::News& news) {
    triedAt.reset();
    loading.Set("");
    scene.toast.Set({scene.PassProgress()});  // what the server counted down has stopped
    if (quitAt) {                             // the server has heard it, unless the link was lost
        app.Get<Data>().safeQuitFlag = news.reason == Net::Reason::Left;
        return Quit();
    }
    if (IsOver()) return;  // there is nothing to come back to
    if (news.reason == Net::Reason::Left)
        return news.text.empty() ? GiveUp(tooLate, "退出") : GiveUp(news.text, "醒来");
    const bool isLost = news.reason == Net::Reason::Lost || news.reason == Net::Reason::NoAnswer;
    if (!isLost) return GiveUp(WordsFor(news.reason), "醒来");

    if (scene.fighters.Me()) {
        lostAt = awakeAt;
        willReconnect = true;
        CountDown();
    }
    if (retries-- > 0)
        Reconnect();
    else if (!alert.Get())
        GiveUp("连接失败……", "醒来");
}

bool BattleNetClient::IsOver() const { return scene.data.info.resultClient != ResultUIType::NONE; }

void BattleNetClient::Update() {
    if (quitAt && Now() > *quitAt + farewell) return Quit();
    // Who returns is told as soon as there is a player again.
    if (willTellQuit && scene.fighters.Me()) OnOtherPlayerQuit();
    if (triedAt && Now() > *triedAt + patience) {
        session.Stop(Net::Pending::Flush);
        OnDisconnected({.reason = Net::Reason::NoAnswer});
    }
    if (lostAt) CountDown();
    awakeAt = Now();
}

void BattleNetClient::CountDown() {
    const int left = reconnectSeconds - static_cast<int>(std::ceil(Now() - *lostAt));
    if (willReconnect) {
        willReconnect = left > 0;
        const std::string again = "重连（" + std::to_string(left) + "）";
        alert.Set(willReconnect ? BattleAlert{"网络断开，要重新连接吗？", again}
                                : BattleAlert{tooLate, "退出"});
    } else if (!alert.Get() && left <= 0) {
        session.Stop(Net::Pending::Flush);
        GiveUp(tooLate, "退出");
    }
}

void BattleNetClient::PressAlert() {
    const bool again = std::exchange(willReconnect, false);
    alert.Set({});
    if (!again) return Quit();
    retries = 1;
    if (!triedAt) Reconnect();
}

void BattleNetClient::GiveUp(std::string text, std::string button) {
    triedAt.reset();
    lostAt.reset();
    willReconnect = false;
    loading.Set("");
    alert.Set(BattleAlert{std::move(text), std::move(button)});
}

void BattleNetClient::ForceQuit() {
    auto* bridge = session.Find<BattleNetBridge>(1);
    const bool isDecided = session.IsHost() || IsOver();  // whatever becomes of the link
    scene.ending.SetTypeClient();
    app.Get<Data>().safeQuitFlag = isDecided;
    if (bridge && !session.IsHost()) bridge->ForceQuitByUserServerRpc();
    if (!bridge || isDecided) return Quit();
    quitAt = Now();
}

void BattleNetClient::Quit() {
    triedAt.reset();
    lostAt.reset();
    quitAt.reset();
    session.Stop(Net::Pending::Flush);
    quit.Emit();
}

void BattleNetClient::OnOtherPlayerQuit() {
    willTellQuit = false;
    if (IsOver()) return;
    const Player& me = *scene.fighters.Me();
    if (me.IsDead() && !me.revival.isReviving.Get()) return scene.ending.GetResult();
    const bool isInLastPass = scene.data.IsInLastPass();
    scene.told.Emit(isInLastPass ? "同伴离开了……" : "同伴离开了……游戏变简单了");
    if (!isInLastPass) companionLeft.Emit();
    if (auto* duel = scene.fighters.level->object.Find<SnowBallMap>()) duel->GetReward();
}
