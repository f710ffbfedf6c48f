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
    sent.Listen(*this, [this](const ChatMessage& message) {
        std::erase_if(unsent, [&](const auto& written) { return IsSame(written, message); });
    });
    // What counts as failed may have arrived after all, even late.
    conversationsChanged.Listen(*this, [this](const std::vector<Conversation>& changed) {
        for (const Conversation& one : changed)
            this->app.loop.Run(*this, LookForFailed(one.conversationID));
    });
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
    while (true) {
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
        bool isWhole = bool(told);
        if (isWhole && hasNews) {
            const Outcome<ChatNews> news = co_await CatchUp();
            isWhole = bool(news);
        }
        if (!isWhole) co_await ComeBack();
    }
}

// Once the line was cut: notices would let one wait, while news are answered at once.
Task<> ImClient::ComeBack() {
    while (true) {
        co_await Seconds(app.loop, rest);
        const Outcome<ChatNews> back = co_await CatchUp();
        if (back) heard.Emit({.key = NoticeKey::accountChanged});  // it may have, unheard
        if (back || back.code == notSignedIn) co_return;
    }
}

Task<Outcome<ChatNews>> ImClient::CatchUp() {
    while (true) {
        const ChatNewsRequest ask{lastChange};
        Outcome<ChatNews> told = co_await waiting.PostAsync(ask);
        if (!told) co_return told;
        const ChatNews& news = told.data;
        lastChange = news.last;
        if (!news.conversations.empty()) conversationsChanged.Emit(news.conversations);
        unread.Set(news.unread);
        if (!news.messages.empty()) newMessages.Emit(news.messages);
        if (!news.hasMore) co_return told;
    }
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
    if (sent) Arrive(sent.data);
    co_return sent;
}

// Whoever it is for may be looking at another app.
void ImClient::Arrive(const ChatMessage& message) {
    sent.Emit(message);
    if (message.groupID.empty())
        api.Tell<PushRequest>(NumberOf(message.recvID));
    else
        api.Tell<PushToGuildRequest>(NumberOf(message.groupID));
}

static ChatMessage* Find(std::vector<ChatMessage>& messages, const ChatMessage& sought) {
    const auto found = std::ranges::find_if(
        messages, [&](const ChatMessage& message) { return IsSame(message, sought); });
    return found == messages.end() ? nullptr : &*found;
}

void ImClient::Write(ChatMessage message) {
    message.status = MessageStatus::Sending;
    std::erase_if(unsent, [&](const auto& before) { return IsSame(before, message); });
    unsent.push_back(message);
    app.loop.Run(*this, DeliverWritten(std::move(message)));
}

std::vector<ChatMessage> ImClient::UnsentIn(std::string_view conversationId) const {
    std::vector<ChatMessage> found;
    std::ranges::copy_if(unsent, std::back_inserter(found), [&](const ChatMessage& message) {
        return NumberOf(message.sendID) == Player() && ConversationOf(message) == conversationId;
    });
    return found;
}

Task<> ImClient::DeliverWritten(ChatMessage message) {
    Task<Outcome<ChatMessage>> delivering = Deliver(message);
    const Outcome<ChatMessage> outcome = co_await delivering;
    ChatMessage* written = Find(unsent, message);
    if (outcome || !written) co_return;
    written->status = message.status = MessageStatus::Failed;
    if (Player() != NumberOf(message.sendID)) co_return;
    failed.Emit(message);
    const bool isRefused = outcome.ending == Ending::Refused;
    const bool isOutOfGuild = !message.groupID.empty() && outcome.message == "NoFriend";
    ToastPlayer(app, !isRefused     ? noNetwork
                     : isOutOfGuild ? "你不在这个公会里……"
                                    : WordsForRefusal(outcome.message));
    if (isRefused) co_return;
    constexpr double pause = 5;
    co_await Seconds(app.loop, pause);
    co_await LookForFailed(ConversationOf(message));
}

// Only their answers may have been lost.
Task<> ImClient::LookForFailed(std::string conversationId) {
    constexpr double pause = 5;
    constexpr std::int32_t newest = 20;
    const auto failed = [&] {
        std::vector<ChatMessage> written = UnsentIn(conversationId);
        std::erase_if(written, [](const auto& one) { return one.status != MessageStatus::Failed; });
        return written;
    };
    while (!failed().empty()) {
        Task<Outcome<HistoryPage>> asked = GetHistory(conversationId, 0, "", newest);
        Outcome<HistoryPage> page = co_await asked;
        for (const ChatMessage& message : failed())
            if (const ChatMessage* arrived = Find(page.data.messageList, message)) Arrive(*arrived);
        if (IsAnswered(page)) co_return;
        co_await Seconds(app.loop, pause);
    }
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
    if (!deleted) co_return deleted;
    std::erase_if(unsent, [&](const ChatMessage& message) {
        return message.status == MessageStatus::Failed &&
               ConversationOf(message) == ask.conversationID;
    });
    conversationDeleted.Emit(ask.conversationID);
    co_return deleted;
}
