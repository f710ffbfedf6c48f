#include "game/battle/run/BattleNetClient.h"

#include "engine/net/NetSession.h"
#include "engine/net/ReliableTransport.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Revival.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetBridge.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/snowballs/SnowBallMap.h"
#include "game/data/Data.h"

// Seconds
static constexpr double attemptTimeout = 4;  // with one try
static constexpr double quitTimeout = 2;     // until a silent server has to do without
static constexpr int reconnectSeconds = 15;  // in which the player may come back, since the loss

BattleNetClient::BattleNetClient(Object& object)
    : Component(object), scene(app.Get<BattleScene>()), session(app.Get<NetSession>()) {}

void BattleNetClient::Begin() {
    scene.fighters.hasQuitFriend.Watch(*this, [this](bool has) { willTellQuit = has; });
    if (scene.fighters.role.IsHostOrHostStory()) {
        connectionState = ConnectionState::Joined;
        return;
    }
    session.connected.Listen(*this,
                             [this](ClientId) { connectionState = ConnectionState::Joined; });
    session.disconnected.Listen(
        *this, [this](ClientId, const Net::TransportEvent& news) { OnDisconnected(news); });
    session.failed.Listen(*this, [this](const std::string& why) { app.log.LogError(why); });
    Connect(ConnectionState::Joining);
}

void BattleNetClient::Connect(ConnectionState shown) {
    connectionState = shown;
    attemptStartedAt = Now();
    const ConnectionSettings& access = scene.access;
    const auto& [userId, secret] = *access.secrets.begin();
    const Net::Ticket ticket{static_cast<std::uint64_t>(userId), Net::DeriveKey(secret),
                             access.protocolVersion};
    session.StartAs(NetRole::Client, std::make_shared<Net::ReliableTransport>(
                                         access.openPort({}), access.address, ticket, Now()));
}

// The link is lost, as some seconds of silence tell, or the last try was in vain.
void BattleNetClient::HandleConnectionFailure() {
    switch (connectionState) {
        case ConnectionState::Joining:
            return Connect(ConnectionState::RetryingJoin);
        case ConnectionState::RetryingJoin:
            return Close("连接失败……", "醒来");
        case ConnectionState::Joined:
            disconnectedAt = lastFrameAt;
            return Connect(ConnectionState::Reconnecting);
        case ConnectionState::Reconnecting:
        case ConnectionState::ReconnectPrompt:
            return Connect(ConnectionState::ReconnectPrompt);
        case ConnectionState::Failed:
        case ConnectionState::Leaving:
        case ConnectionState::Left:
            return;
    }
}

void BattleNetClient::Update() {
    const bool isAway = connectionState == ConnectionState::Reconnecting ||
                        connectionState == ConnectionState::ReconnectPrompt;
    const bool isTrying = isAway || connectionState == ConnectionState::Joining ||
                          connectionState == ConnectionState::RetryingJoin;
    if (isAway && SecondsLeft() <= 0)
        Close("连接超时，游戏已关闭", "退出");
    else if (isTrying && Now() > attemptStartedAt + attemptTimeout)
        HandleConnectionFailure();
    else if (connectionState == ConnectionState::Leaving && Now() > attemptStartedAt + quitTimeout)
        Quit();
    // Who returns is told as soon as there is a player again.
    if (willTellQuit && scene.fighters.Me()) OnOtherPlayerQuit();
    lastFrameAt = Now();
}

int BattleNetClient::SecondsLeft() const {
    return reconnectSeconds - static_cast<int>(std::ceil(Now() - disconnectedAt));
}

std::optional<BattleAlert> BattleNetClient::Alert() const {
    if (connectionState == ConnectionState::Failed) return failureAlert;
    if (connectionState != ConnectionState::ReconnectPrompt) return {};
    return BattleAlert{"网络断开，要重新连接吗？", "重连（" + std::to_string(SecondsLeft()) + "）"};
}

void BattleNetClient::PressAlert() {
    if (connectionState == ConnectionState::ReconnectPrompt)
        return Connect(ConnectionState::Reconnecting);
    if (connectionState == ConnectionState::Failed) Quit();
}

// Who has won needs no way back to see how it ended.
void BattleNetClient::Close(std::string text, std::string button) {
    connectionState = hasWon ? ConnectionState::Joined : ConnectionState::Failed;
    failureAlert = {std::move(text), std::move(button)};
    session.Stop(Net::CloseMode::Flush);
    if (hasWon) scene.ending.GetResult();
}

static const char* GetErrorText(Net::DisconnectReason reason) {
    switch (reason) {
        case Net::DisconnectReason::OtherBuild:
        case Net::DisconnectReason::OtherContent:
            return "游戏版本太低啦，快去升级！";
        case Net::DisconnectReason::Replaced:
            return "你的账号在别的地方登录啦。";
        default:
            return "连接失败……";
    }
}

void BattleNetClient::OnDisconnected(const Net::TransportEvent& news) {
    scene.toast.Set({scene.FormatProgress()});  // what the server counted down has stopped
    const bool isByServer = news.reason == Net::DisconnectReason::ClosedByPeer;
    if (connectionState ==
        ConnectionState::Leaving) {  // the server has heard it, unless the link was lost
        app.Get<Data>().safeQuitFlag = isByServer;
        return Quit();
    }
    if (IsOver()) return;  // there is nothing to come back to
    if (connectionState == ConnectionState::Joined)
        hasWon = scene.ending.GetOutcome() == RunOutcome::Won;
    if (news.reason == Net::DisconnectReason::Lost ||
        news.reason == Net::DisconnectReason::NoResponse)
        return HandleConnectionFailure();
    if (isByServer && news.text.empty()) return Close("连接超时，游戏已关闭", "退出");
    Close(isByServer ? news.text : GetErrorText(news.reason), "醒来");
}

bool BattleNetClient::IsOver() const { return scene.data.info.resultClient != ResultUIType::NONE; }

void BattleNetClient::ForceQuit() {
    auto* bridge = session.Find<BattleNetBridge>(1);
    const bool isDecided = session.IsHost() || IsOver();  // whatever becomes of the link
    scene.ending.SetTypeClient();
    app.Get<Data>().safeQuitFlag = isDecided;
    if (bridge && !session.IsHost()) bridge->ForceQuitByUserServerRpc();
    if (!bridge || isDecided) return Quit();
    connectionState = ConnectionState::Leaving;
    attemptStartedAt = Now();
}

void BattleNetClient::Quit() {
    connectionState = ConnectionState::Left;
    session.Stop(Net::CloseMode::Flush);
    quit.Emit();
}

void BattleNetClient::OnOtherPlayerQuit() {
    willTellQuit = false;
    if (IsOver()) return;
    const Player& me = *scene.fighters.Me();
    if (me.IsDead() && !me.revival.isReviving.Get()) return scene.ending.GetResult();
    const bool isInLastPass = scene.data.IsInLastPass();
    scene.messageShown.Emit(isInLastPass ? "同伴离开了……" : "同伴离开了……游戏变简单了");
    if (!isInLastPass) companionLeft.Emit();
    if (auto* snowballs = scene.fighters.level->object.Find<SnowBallMap>()) snowballs->GetReward();
}
