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
static constexpr double patience = 4;        // with one try
static constexpr double farewell = 2;        // until a silent server has to do without
static constexpr int reconnectSeconds = 15;  // in which the player may come back, since the loss

BattleNetClient::BattleNetClient(Object& object)
    : Component(object), scene(app.Get<BattleScene>()), session(app.Get<NetSession>()) {}

void BattleNetClient::Begin() {
    scene.fighters.hasQuitFriend.Watch(*this, [this](bool has) { willTellQuit = has; });
    if (scene.fighters.role.IsHostOrHostStory()) {
        link = Link::Joined;
        return;
    }
    session.connected.Listen(*this, [this](ClientId) { link = Link::Joined; });
    session.disconnected.Listen(*this,
                                [this](ClientId, const Net::News& news) { OnDisconnected(news); });
    session.failed.Listen(*this, [this](const std::string& why) { app.log.LogError(why); });
    Try(Link::Joining);
}

void BattleNetClient::Try(Link shown) {
    link = shown;
    since = Now();
    const BattleAccess& access = scene.access;
    const auto& [userId, secret] = *access.secrets.begin();
    const Net::Ticket ticket{static_cast<std::uint64_t>(userId), Net::KeyOf(secret),
                             access.edition};
    session.StartAs(NetRole::Client, std::make_shared<Net::ReliableTransport>(
                                         access.openPort({}), access.address, ticket, Now()));
}

// The link is lost, as some seconds of silence tell, or the last try was in vain.
void BattleNetClient::TryAgain() {
    switch (link) {
        case Link::Joining:
            return Try(Link::Rejoining);
        case Link::Rejoining:
            return Close("连接失败……", "醒来");
        case Link::Joined:
            lostAt = awakeAt;
            return Try(Link::Returning);
        case Link::Returning:
        case Link::Asking:
            return Try(Link::Asking);
        case Link::Closed:
        case Link::Leaving:
        case Link::Left:
            return;
    }
}

void BattleNetClient::Update() {
    const bool isAway = link == Link::Returning || link == Link::Asking;
    const bool isTrying = isAway || link == Link::Joining || link == Link::Rejoining;
    if (isAway && SecondsLeft() <= 0)
        Close("连接超时，游戏已关闭", "退出");
    else if (isTrying && Now() > since + patience)
        TryAgain();
    else if (link == Link::Leaving && Now() > since + farewell)
        Quit();
    // Who returns is told as soon as there is a player again.
    if (willTellQuit && scene.fighters.Me()) OnOtherPlayerQuit();
    awakeAt = Now();
}

int BattleNetClient::SecondsLeft() const {
    return reconnectSeconds - static_cast<int>(std::ceil(Now() - lostAt));
}

std::optional<BattleAlert> BattleNetClient::Alert() const {
    if (link == Link::Closed) return closed;
    if (link != Link::Asking) return {};
    return BattleAlert{"网络断开，要重新连接吗？", "重连（" + std::to_string(SecondsLeft()) + "）"};
}

void BattleNetClient::PressAlert() {
    if (link == Link::Asking) return Try(Link::Returning);
    if (link == Link::Closed) Quit();
}

// Who has won needs no way back to see how it ended.
void BattleNetClient::Close(std::string text, std::string button) {
    link = hasWon ? Link::Joined : Link::Closed;
    closed = {std::move(text), std::move(button)};
    session.Stop(Net::Pending::Flush);
    if (hasWon) scene.ending.GetResult();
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
    scene.toast.Set({scene.PassProgress()});  // what the server counted down has stopped
    const bool isByServer = news.reason == Net::Reason::Left;
    if (link == Link::Leaving) {  // the server has heard it, unless the link was lost
        app.Get<Data>().safeQuitFlag = isByServer;
        return Quit();
    }
    if (IsOver()) return;  // there is nothing to come back to
    if (link == Link::Joined) hasWon = scene.ending.EndOfRun() == RunEnd::Won;
    if (news.reason == Net::Reason::Lost || news.reason == Net::Reason::NoAnswer) return TryAgain();
    if (isByServer && news.text.empty()) return Close("连接超时，游戏已关闭", "退出");
    Close(isByServer ? news.text : WordsFor(news.reason), "醒来");
}

bool BattleNetClient::IsOver() const { return scene.data.info.resultClient != ResultUIType::NONE; }

void BattleNetClient::ForceQuit() {
    auto* bridge = session.Find<BattleNetBridge>(1);
    const bool isDecided = session.IsHost() || IsOver();  // whatever becomes of the link
    scene.ending.SetTypeClient();
    app.Get<Data>().safeQuitFlag = isDecided;
    if (bridge && !session.IsHost()) bridge->ForceQuitByUserServerRpc();
    if (!bridge || isDecided) return Quit();
    link = Link::Leaving;
    since = Now();
}

void BattleNetClient::Quit() {
    link = Link::Left;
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
    if (auto* snowballs = scene.fighters.level->object.Find<SnowBallMap>()) snowballs->GetReward();
}
