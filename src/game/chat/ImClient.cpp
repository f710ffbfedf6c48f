#include "game/chat/ImClient.h"

#include <random>

#include "engine/core/WorldTime.h"
#include "game/account/Answered.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "game/chat/MessageTexts.h"
#include "game/data/StructMe.h"

// Seconds
static constexpr double longestWait = 40;  // the server answers before that
static constexpr double rest = 3;          // after a failure

ImClient::ImClient(App& app)
    : app(app), data(app.Get<Data>()), api(app.Get<Api>()), waiting(app, api.host) {
    waiting.secondsAllowed = longestWait;
    app.loop.Run(*this, Follow());
}

// What was asked for one player is not heard by the next. Who is banned has no letters.
Task<> ImClient::Follow() {
    while (true) {
        co_await Until(app.loop, [&] { return data.me && data.me->profile.banned != 1; });
        const std::int32_t player = Player();
        {
            const Task<> staying = StaySignedIn();
            co_await Until(app.loop, [&] { return Player() != player; });
        }
        hasLoginChat.Set(IMStatus::NONE);
        unread.Set(0);
    }
}

Task<> ImClient::StaySignedIn() {
    hasLoginChat.Set(IMStatus::LOADING);
    bool isLate = false;
    for (; !co_await LoginOnce(); isLate = true) {
        if (!isLate) ToastPlayer(app, "私信的网络连接坏了…");
        co_await Seconds(app.loop, rest);
    }
    hasLoginChat.Set(IMStatus::SUCCESS);
    if (isLate) heard.Emit({.key = NoticeKey::accountChanged});  // it may have, unheard
    co_await Listen();
}

Task<bool> ImClient::LoginOnce() {
    constexpr std::int32_t otherPlatform = 6;
    const LoginChatRequest login{otherPlatform};
    const Outcome<ChatToken> signedIn = co_await waiting.PostAsync(login);
    if (!signedIn) co_return false;
    const ChatNewsRequest ask;
    const Outcome<ChatNews> now = co_await waiting.PostAsync(ask);
    if (!now) co_return false;
    token = signedIn.data.token;
    lastChange = now.data.last;
    unread.Set(now.data.unread);
    co_return true;
}

Task<> ImClient::Listen() {
    for (bool isWell = true; true;) {
        if (!isWell) {
            isWell = co_await CatchUp();  // answered at once, while notices let one wait
            if (isWell) heard.Emit({.key = NoticeKey::accountChanged});  // it may have, unheard
        }
        const AwaitNoticesRequest ask{token, lastHeard, lastChange};
        const Outcome<Notices> told = co_await waiting.PostAsync(ask);
        if (told.message == "SignedInElsewhere" || told.code == notSignedIn)
            co_return signedInElsewhere.Emit();
        bool hasNews = told.data.chatChange > lastChange;
        for (const Notice& notice : told.data.notices) {
            lastHeard = notice.number;
            hasNews |= notice.key == NoticeKey::groupLeft;  // with what was unread there
            heard.Emit(notice);
        }
        isWell = isWell && told && (!hasNews || co_await CatchUp());
        if (!isWell) co_await Seconds(app.loop, rest);
    }
}

Task<bool> ImClient::CatchUp() {
    for (bool hasMore = true; hasMore;) {
        const ChatNewsRequest ask{lastChange};
        const Outcome<ChatNews> told = co_await waiting.PostAsync(ask);
        if (!told) co_return false;
        const ChatNews& news = told.data;
        lastChange = news.last;
        hasMore = news.hasMore;
        if (!news.conversations.empty()) conversationsChanged.Emit(news.conversations);
        unread.Set(news.unread);
        if (!news.messages.empty()) newMessages.Emit(news.messages);
    }
    co_return true;
}

static std::string NewId() {
    static std::random_device chance;
    std::string id;
    for (int i = 0; i < 4; ++i) id += std::to_string(chance()) + (i < 3 ? "-" : "");
    return id;
}

ChatMessage ImClient::CreateMessage(std::string_view toUserId, std::string_view groupId) const {
    ChatMessage message{.clientMsgID = NewId()};
    message.createTime = app.Get<WorldTime>().NowInMilliseconds();
    message.recvID = toUserId;
    message.groupID = groupId;
    message.sessionType = groupId.empty() ? SessionType::Single : SessionType::Group;
    if (!data.me) return message;
    message.sendID = std::to_string(data.me->userId);
    message.senderNickname = data.me->profile.name;
    message.senderFaceUrl = data.account.Get().profile.image1;
    return message;
}

Task<Outcome<ChatMessage>> ImClient::SendMessage(ChatMessage message) {
    return Entrust(app.loop, *this, Deliver(std::move(message)));
}

Task<Outcome<ChatMessage>> ImClient::Deliver(ChatMessage message) {
    constexpr int tries = 2;
    const std::int32_t author = Player();
    const int turn = lastTurn++;
    if (turn != sending) co_await Until(app.loop, [this, turn] { return turn == sending; });
    Outcome<ChatMessage> sent;
    for (int i = 0; i < tries && sent.ending == Ending::NoAnswer && Player() == author; ++i) {
        Task<Outcome<>> vetting = Vet(message);
        const Outcome<> vetted = co_await vetting;
        sent.ending = vetted.ending;
        sent.message = vetted.message;
        if (!vetted) continue;
        const SendChatMessageRequest ask{message};
        sent = co_await api.PostAsync(ask);
    }
    ++sending;
    if (sent) this->sent.Emit(sent.data);
    co_return sent;
}

Task<Outcome<ChatMessage>> ImClient::SendOrToast(ChatMessage message) {
    return Entrust(app.loop, *this, DeliverOrToast(std::move(message)));
}

Task<Outcome<ChatMessage>> ImClient::DeliverOrToast(ChatMessage message) {
    const std::int32_t author = Player();
    Task<Outcome<ChatMessage>> delivering = Deliver(message);
    const Outcome<ChatMessage> sent = co_await delivering;
    if (sent || Player() != author) co_return sent;
    const bool isOutOfGuild = !message.groupID.empty() && sent.message == "NoFriend";
    ToastPlayer(app, sent.ending != Ending::Refused ? noNetwork
                     : isOutOfGuild                 ? "你不在这个公会了……"
                                                    : WordsForRefusal(sent.message));
    co_return sent;
}

Task<Outcome<>> ImClient::Vet(const ChatMessage& message) {
    CheckMessageRequest ask{.content = message.textElem ? message.textElem->content : ""};
    if (message.groupID.empty())
        ask.toUserId = NumberOf(message.recvID);
    else
        ask.groupId = message.groupID;
    return api.PostAsync(ask);
}

Task<Outcome<Conversations>> ImClient::GetConversations(std::int32_t offset, std::int32_t count) {
    const ConversationsRequest ask{offset, count};
    return api.PostAsync(ask);
}

Task<Outcome<HistoryPage>> ImClient::GetHistory(std::string conversationId, std::int64_t lastMinSeq,
                                                std::string startClientMsgId, std::int32_t count) {
    const HistoryRequest ask{std::move(conversationId), lastMinSeq, std::move(startClientMsgId),
                             count};
    return api.PostAsync(ask);
}

void ImClient::SetConversationAsRead(const std::string& conversationId) {
    if (!HasLogin()) return;
    api.Tell<ReadConversationRequest>(conversationId);
}

Task<Outcome<>> ImClient::DeleteConversation(std::string conversationId) {
    return Entrust(app.loop, *this, Delete(std::move(conversationId)));
}

Task<Outcome<>> ImClient::Delete(std::string conversationId) {
    const DeleteConversationRequest ask{std::move(conversationId)};
    const Outcome<> deleted = co_await api.PostAsync(ask);
    if (deleted) conversationDeleted.Emit(ask.conversationID);
    co_return deleted;
}
