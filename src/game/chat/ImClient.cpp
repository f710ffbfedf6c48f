#include "game/chat/ImClient.h"

#include <random>

#include "engine/core/WallClock.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "game/chat/MessageTexts.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"

static constexpr double retryDelay = 3;  // seconds to wait after a failure

ImClient::ImClient(App& app)
    : app(app), data(app.Get<Data>()), api(app.Get<Api>()), pollingApi(app, api.host) {
    pollingApi.timeout = AwaitNoticesRequest::timeout;
    conversationsChanged.Listen(
        *this, [this](const auto& changes) { RemoveMessagesOfDeletedConversations(changes); });
    app.loop.Run(*this, StartChatOnSignIn());
}

// Runs one session per player, and cancels it when the player signs out.
Task<> ImClient::StartChatOnSignIn() {
    while (true) {
        co_await Until(app.loop, [&] { return data.me && data.me->profile.banned != 1; });
        const std::int32_t player = data.MyUserId();
        {
            const Task<> session = RunChatSession();
            co_await Until(app.loop, [&] { return data.MyUserId() != player; });
        }
        hasLoginChat.Set(IMStatus::NONE);
        unreadCount.Set(0);
    }
}

Task<> ImClient::RunChatSession() {
    hasLoginChat.Set(IMStatus::LOADING);
    const RequestId requestId = api.NewRequestId();
    for (bool isRetry = false; !co_await SignInToChatOnce(requestId); isRetry = true) {
        if (!isRetry) ToastPlayer(app, "私信的网络连接坏了……");
        co_await Seconds(app.loop, retryDelay);
    }
    hasLoginChat.Set(IMStatus::SUCCESS);
    // Reloads the account: it may have changed before this session started.
    noticeReceived.Emit({.key = NoticeKey::accountChanged});
    co_await PollNotices();
}

// All attempts share one request id. Otherwise an attempt that arrives late would count as a new
// login and sign out this phone.
Task<bool> ImClient::SignInToChatOnce(RequestId requestId) {
    constexpr std::int32_t otherPlatform = 6;
    const Response<ChatToken> loginResponse =
        co_await api.CallWithId(LoginChatRequest{otherPlatform}, requestId);
    // PollNotices then reports why the game server no longer accepts this phone.
    if (loginResponse.code == unauthorizedCode) co_return true;
    if (!loginResponse && loginResponse.status != RequestStatus::AlreadyDone) co_return false;
    const Response<ChatNews> newsResponse = co_await api.Call<ChatNewsRequest>();
    if (!newsResponse) co_return false;
    token = loginResponse.data.token;
    lastChatChangeNumber = newsResponse.data.last;
    unreadCount.Set(newsResponse.data.unread);
    co_return true;
}

Task<> ImClient::PollNotices() {
    while (true) {
        const Response<Notices> response = co_await pollingApi.PostAsync(
            AwaitNoticesRequest{token, lastNoticeNumber, lastChatChangeNumber, isHidden});
        if (response.message == accountDeletedKey) co_return accountDeleted.Emit();
        if (response.message == "SignedInElsewhere" || response.code == unauthorizedCode)
            co_return signedInElsewhere.Emit();
        bool hasNews = response.data.chatChange > lastChatChangeNumber;
        for (const Notice& notice : response.data.notices) {
            lastNoticeNumber = notice.number;
            // When the player has left a guild, the number of unread messages still includes those
            // of this guild. `hasNews` causes the number to be loaded again below.
            hasNews |= notice.key == NoticeKey::groupLeft;
            noticeReceived.Emit(notice);
        }
        bool isComplete = bool(response);
        if (isComplete && hasNews) {
            const Response<ChatNews> newsResponse = co_await SyncChat();
            isComplete = bool(newsResponse);
        }
        if (!isComplete) co_await ReconnectToChat();
    }
}

// Reconnects with the request for changes of the chat, because the server responds to it at once. A
// request for notices would stay open for some seconds if there is no notice.
Task<> ImClient::ReconnectToChat() {
    while (true) {
        co_await Seconds(app.loop, retryDelay);
        const Response<ChatNews> newsResponse = co_await SyncChat();
        // Reloads the account: it may have changed while the connection was lost.
        if (newsResponse) noticeReceived.Emit({.key = NoticeKey::accountChanged});
        if (newsResponse || newsResponse.code == unauthorizedCode) co_return;
    }
}

Task<Response<ChatNews>> ImClient::SyncChat() {
    const auto isOwn = [this](const ChatMessage& message) {
        return ParsePlayerOrGuildId(message.sendID) == data.MyUserId() && !IsSystemMessage(message);
    };
    while (true) {
        Response<ChatNews> response = co_await api.Call<ChatNewsRequest>(lastChatChangeNumber);
        if (!response) co_return response;
        ChatNews& news = response.data;
        lastChatChangeNumber = news.last;
        if (!news.conversations.empty()) conversationsChanged.Emit(news.conversations);
        unreadCount.Set(news.unread);
        // Marks the player's own messages as delivered. On a bad connection, a message can reach
        // the server although its request has timed out.
        for (const ChatMessage& message : news.messages)
            if (isOwn(message)) ConfirmDelivery(message);
        std::erase_if(news.messages, isOwn);
        if (!news.messages.empty()) messagesReceived.Emit(news.messages);
        if (!news.hasMore) co_return response;
    }
}

static std::string NewId() {
    static std::random_device randomDevice;
    std::string id;
    for (int i = 0; i < 4; ++i) id += std::to_string(randomDevice()) + (i < 3 ? "-" : "");
    return id;
}

ChatMessage ImClient::CreateMessage(std::string_view toUserId, std::string_view groupId) const {
    ChatMessage message{.clientMsgID = NewId()};
    message.createTime = app.Get<WallClock>().NowInMilliseconds();
    message.recvID = toUserId;
    message.groupID = groupId;
    message.sessionType = groupId.empty() ? SessionType::Single : SessionType::Group;
    if (!data.me) return message;
    message.sendID = std::to_string(data.MyUserId());
    message.senderNickname = data.me->profile.name;
    message.senderFaceUrl = data.account.Get().profile.image1;
    return message;
}

void ImClient::QueueMessage(ChatMessage message) {
    const auto earlierAttempt = FindInOutbox(message);
    if (earlierAttempt != outbox.end()) outbox.erase(earlierAttempt);
    outbox.push_back({message});
    app.loop.Run(*this, SendQueuedMessage(std::move(message)));
}

Task<> ImClient::SendQueuedMessage(ChatMessage message) {
    const Response<ChatMessage> response = co_await SendMessageInOrder(message);
    const auto entry = FindInOutbox(message);
    if (response || entry == outbox.end()) co_return;
    const bool isRefused = response.status != RequestStatus::NoResponse;
    entry->state = isRefused ? OutboxEntry::State::Failed : OutboxEntry::State::Unconfirmed;
    if (ParsePlayerOrGuildId(message.sendID) != data.MyUserId()) co_return;
    messageFailed.Emit(message);
    const bool isOutOfGuild = !message.groupID.empty() && response.message == "NoFriend";
    ToastPlayer(app, !isRefused     ? "消息发送失败，网络连接坏了……"
                     : isOutOfGuild ? "你不在这个公会里……"
                                    : GetSendErrorText(response.message));
    if (!isRefused) co_await ResolveUnconfirmedMessages(GetConversationId(message));
}

Task<Response<ChatMessage>> ImClient::SendMessage(ChatMessage message) {
    return RunDetached(app.loop, *this, SendMessageInOrder(std::move(message)));
}

// The game server checks several texts at the same time, but each message is sent after the earlier
// ones.
Task<Response<ChatMessage>> ImClient::SendMessageInOrder(ChatMessage message) {
    const auto queuePosition = unsentMessageIds.insert(unsentMessageIds.end(), message.clientMsgID);
    const auto isFirstInQueue = [this, queuePosition] {
        return queuePosition == unsentMessageIds.begin();
    };
    const Response<> checkResponse = co_await CheckMessageContent(message);
    Response<ChatMessage> response{checkResponse.status, checkResponse.code, checkResponse.message};
    if (checkResponse) {
        if (!isFirstInQueue()) co_await Until(app.loop, isFirstInQueue);
        response = co_await api.Call<SendChatMessageRequest>(std::move(message));
    }
    unsentMessageIds.erase(queuePosition);
    if (response) OnMessageDelivered(response.data);
    co_return response;
}

Task<Response<>> ImClient::CheckMessageContent(const ChatMessage& message) {
    CheckMessageRequest request{.content = message.textElem ? message.textElem->content : ""};
    if (message.groupID.empty())
        request.toUserId = ParsePlayerOrGuildId(message.recvID);
    else
        request.groupId = message.groupID;
    return api.Call(request);
}

void ImClient::MarkMessageSent(const ChatMessage& message) {
    RemoveFromOutbox(message);
    messageSent.Emit(message);
}

void ImClient::MarkMessageFailed(const ChatMessage& message) {
    const auto entry = FindInOutbox(message);
    if (entry != outbox.end()) entry->state = OutboxEntry::State::Failed;
    messageFailed.Emit(message);
}

// Marks a message as sent, and requests a push notification, because the receiver may be using
// another app.
void ImClient::OnMessageDelivered(const ChatMessage& message) {
    MarkMessageSent(message);
    if (message.groupID.empty())
        api.SendInBackground<PushRequest>(ParsePlayerOrGuildId(message.recvID));
    else
        api.SendInBackground<PushToGuildRequest>(ParsePlayerOrGuildId(message.groupID));
}

// Finds out whether messages whose requests timed out were delivered. For this, it loads the newest
// messages of the conversation, and retries until the game server accepts or refuses the request.
// GetHistory removes the delivered messages from the outbox; the others count as failed.
Task<> ImClient::ResolveUnconfirmedMessages(std::string conversationId) {
    constexpr double pollDelay = 5;
    constexpr std::int32_t messageCount = 20;
    const auto isUnconfirmed = [&](const OutboxEntry& entry) {
        return entry.state == OutboxEntry::State::Unconfirmed &&
               ParsePlayerOrGuildId(entry.message.sendID) == data.MyUserId() &&
               GetConversationId(entry.message) == conversationId;
    };
    while (std::ranges::any_of(outbox, isUnconfirmed)) {
        const Response<HistoryPage> page = co_await GetHistory(conversationId, 0, "", messageCount);
        if (!IsFinalResponse(page)) {
            co_await Seconds(app.loop, pollDelay);
            continue;
        }
        for (OutboxEntry& entry : outbox)
            if (isUnconfirmed(entry)) entry.state = OutboxEntry::State::Failed;
    }
}

void ImClient::ConfirmDelivery(const ChatMessage& message) {
    const auto entry = FindInOutbox(message);
    if (entry != outbox.end() && entry->state != OutboxEntry::State::Sending)
        OnMessageDelivered(message);
}

std::vector<ImClient::OutboxEntry>::iterator ImClient::FindInOutbox(const ChatMessage& message) {
    return std::ranges::find_if(
        outbox, [&](const OutboxEntry& entry) { return IsSameMessage(entry.message, message); });
}

// Removes a delivered message from the outbox. Unsent messages that the player has written later
// get at least its sequence number, so that they are still shown below it.
void ImClient::RemoveFromOutbox(const ChatMessage& delivered) {
    const auto entry = FindInOutbox(delivered);
    if (entry == outbox.end()) return;
    for (auto laterEntry = outbox.erase(entry); laterEntry != outbox.end(); ++laterEntry)
        if (GetConversationId(laterEntry->message) == GetConversationId(delivered))
            laterEntry->message.seq = std::max(laterEntry->message.seq, delivered.seq);
}

std::vector<ChatMessage> ImClient::GetUnsent(std::string_view conversationId) const {
    std::vector<ChatMessage> messages;
    for (const auto& [message, state, isRemovedWithConversation] : outbox) {
        if (ParsePlayerOrGuildId(message.sendID) != data.MyUserId() ||
            GetConversationId(message) != conversationId)
            continue;
        ChatMessage& unsentMessage = messages.emplace_back(message);
        const bool isSending = state == OutboxEntry::State::Sending;
        unsentMessage.status = isSending ? MessageStatus::Sending : MessageStatus::Failed;
        unsentMessage.senderFaceUrl = data.account.Get().profile.image1;
    }
    return messages;
}

Task<Response<Conversations>> ImClient::GetConversations(const ConversationsRequest& page) {
    return api.Call(page);
}

Task<Response<HistoryPage>> ImClient::GetHistory(std::string conversationId,
                                                 std::int64_t lastMinSeq,
                                                 std::string startClientMsgId, std::int32_t count) {
    const Response<HistoryPage> page = co_await api.Call<HistoryRequest>(
        conversationId, lastMinSeq, std::move(startClientMsgId), count);
    if (!page) co_return page;
    const auto& messages = page.data.messageList;
    for (const ChatMessage& message : messages) ConfirmDelivery(message);
    if (lastMinSeq > 0) co_return page;
    for (OutboxEntry& entry : outbox)
        if (entry.message.seq == unknownSequenceNumber &&
            GetConversationId(entry.message) == conversationId)
            entry.message.seq = messages.empty() ? 0 : messages.back().seq;
    co_return page;
}

void ImClient::SetConversationAsRead(const std::string& conversationId, std::int64_t seq) {
    if (HasLogin()) api.SendInBackground<ReadConversationRequest>(conversationId, seq);
}

Task<Response<Conversation>> ImClient::DeleteConversation(std::string conversationId) {
    return RunDetached(app.loop, *this, RequestConversationDeletion(std::move(conversationId)));
}

Task<Response<Conversation>> ImClient::RequestConversationDeletion(std::string conversationId) {
    for (OutboxEntry& entry : outbox)
        entry.isRemovedWithConversation |= entry.state != OutboxEntry::State::Sending &&
                                           GetConversationId(entry.message) == conversationId;
    const auto response = co_await api.Call<DeleteConversationRequest>(conversationId);
    if (response) conversationsChanged.Emit({response.data});
    co_return response;
}

// Removes failed messages whose conversation was deleted. The response to the request for a
// deletion can get lost although the deletion has succeeded. So this looks for deletions in all
// changes that the game server reports.
void ImClient::RemoveMessagesOfDeletedConversations(const std::vector<Conversation>& changes) {
    for (const Conversation& change : changes)
        if (change.isDeleted)
            std::erase_if(outbox, [&](const OutboxEntry& entry) {
                return entry.isRemovedWithConversation &&
                       GetConversationId(entry.message) == change.conversationID;
            });
}
