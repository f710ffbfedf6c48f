#include "game/chat/ConversationList.h"

#include "engine/core/Numbers.h"
#include "engine/core/Storage.h"
#include "engine/records/Json.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"

static auto Find(std::vector<Conversation>& list, std::string_view id) {
    return std::ranges::find(list, id, &Conversation::conversationID);
}

// Orders private conversations as the game server does: pinned ones first, then the others. Within
// each group, the conversation that was moved to the top last is first.
static constexpr auto IsAbove = [](const auto& one, const auto& other) {
    return std::pair(one.isPinned, one.moved) > std::pair(other.isPinned, other.moved);
};

ConversationList::ConversationList(App& app)
    : app(app), im(app.Get<ImClient>()), player(app.Get<Data>().me) {
    LoadConversationCache();
    im.conversationsChanged.Listen(*this, [this](const auto& changes) {
        if (isLoading)
            changesDuringPageLoad.insert(changesDuringPageLoad.end(), changes.begin(),
                                         changes.end());
        Update(changes);
    });
    im.messagesReceived.Listen(*this, [this](const auto& messages) {
        for (const ChatMessage& message : messages) OnMessage(message);
    });
    im.messageSent.Listen(*this, [this](const auto& message) { OnMessage(message); });
    app.Get<Data>().account.Watch(*this, &StructMe::guild, [this](const auto&) {
        Update(std::exchange(otherGuildConversations, {}));
    });
    im.hasLoginChat.Watch(*this, [this](ImClient::IMStatus status) {
        if (status == ImClient::IMStatus::SUCCESS && !hasLoadedOnce) LoadMore();
    });
    app.Get<Api>().loggingOut.Listen(*this, [this] {
        SaveConversationCache();
        player.reset();
    });
}

ConversationList::~ConversationList() { SaveConversationCache(); }

// Changes are only reported while the player is logged in to the chat, so a page that was loaded
// earlier could be out of date.
void ConversationList::LoadMore() {
    if (im.HasLogin() && hasMore && !std::exchange(isLoading, true))
        app.loop.Run(*this, LoadConversationPage());
}

Task<> ConversationList::LoadConversationPage() {
    constexpr double retryDelay = 3;
    Response<Conversations> page;
    while (!(page = co_await im.GetConversations(nextPageRequest)))
        co_await Seconds(app.loop, retryDelay);
    isLoading = false;
    AddConversationPage(page.data.conversations);
}

void ConversationList::AddConversationPage(const std::vector<Conversation>& page) {
    hasMore = page.size() == std::size_t(nextPageRequest.count);
    if (!std::exchange(hasLoadedOnce, true))
        guildConversations.clear(), privateConversations.clear();
    if (hasMore) nextPageRequest = {.isPinned = page.back().isPinned, .moved = page.back().moved};
    MergeConversationPage(page);
    Update(std::exchange(changesDuringPageLoad, {}));
}

void ConversationList::MergeConversationPage(const std::vector<Conversation>& page) {
    for (const Conversation& conversation : page)
        if (conversation.conversationType == SessionType::Group)
            SetGuildConversation(conversation);
        else if (Find(privateConversations, conversation.conversationID) ==
                 privateConversations.end())
            InsertConversation(conversation);
}

void ConversationList::SetGuildConversation(const Conversation& one) {
    (IsOwnGuildConversation(one) ? guildConversations : otherGuildConversations) = {one};
}

void ConversationList::InsertConversation(const Conversation& conversation) {
    privateConversations.insert(
        std::ranges::upper_bound(privateConversations, conversation, IsAbove), conversation);
}

// Removes a deleted conversation from the list, unless it has messages that are newer than the
// deletion: the response to a deletion may arrive late.
void ConversationList::Remove(const Conversation& deleted) {
    for (auto* list : {&guildConversations, &otherGuildConversations, &privateConversations})
        std::erase_if(*list, [&](const Conversation& conversation) {
            const bool isOlder = deleted.moved == 0 || conversation.moved < deleted.moved;
            return isOlder && conversation.conversationID == deleted.conversationID;
        });
}

// Applies changed conversations to the list. A change can concern an old conversation whose page is
// not loaded yet, for example if a friend has a new name. Such conversations are skipped: they
// appear when their page is loaded.
void ConversationList::Update(const std::vector<Conversation>& changes) {
    if (!hasLoadedOnce) return;
    std::erase_if(guildConversations,
                  [this](const Conversation& one) { return !IsOwnGuildConversation(one); });
    for (Conversation conversation : changes) {
        if (conversation.isDeleted) {
            Remove(conversation);
            continue;
        }
        if (conversation.conversationType == SessionType::Group) {
            SetGuildConversation(conversation);
            continue;
        }
        const auto existing = Find(privateConversations, conversation.conversationID);
        const bool isListed = existing != privateConversations.end();
        const bool isUnchanged = isListed && existing->latestMsg == conversation.latestMsg &&
                                 existing->isPinned == conversation.isPinned;
        // `moved` is the sort key. Host apps that run the chat themselves do not send it. In that
        // case, a conversation with a new message moves to the top.
        if (conversation.moved == 0)
            conversation.moved = isUnchanged ? existing->moved : GetTopConversationSortKey();
        if (isListed) privateConversations.erase(existing);
        if (!hasMore || !IsAbove(nextPageRequest, conversation)) InsertConversation(conversation);
    }
    ScheduleListUpdate();
}

std::int64_t ConversationList::GetTopConversationSortKey() const {
    std::int64_t topSortKey = 0;
    for (const Conversation& conversation : privateConversations)
        topSortKey = std::max(topSortKey, conversation.moved);
    return topSortKey + 1;
}

void ConversationList::MoveConversationToTop(std::string_view conversationId,
                                             std::int64_t sortKey) {
    const auto listed = Find(privateConversations, conversationId);
    if (listed == privateConversations.end()) return;
    Conversation one = *listed;
    one.moved = sortKey == 0 ? GetTopConversationSortKey() : std::max(one.moved, sortKey);
    Update({one});
}

void ConversationList::OnMessage(const ChatMessage& message) {
    MoveConversationToTop(GetConversationId(message),
                          ReadNumber<std::int64_t>(message.serverMsgID).value_or(0));
}

bool ConversationList::IsOwnGuildConversation(const Conversation& conversation) const {
    const Data& data = app.Get<Data>();
    const std::optional<Guild> guild = data.me ? data.me->guild.Get() : std::nullopt;
    return guild && guild->id > 0 && conversation.groupID == std::to_string(guild->id);
}

void ConversationList::ScheduleListUpdate() {
    constexpr double updateDelay = 0.02, saveDelay = 3;  // seconds
    if (cacheSaveTimer == 0)
        cacheSaveTimer = app.loop.Delay(*this, saveDelay, [this] { SaveConversationCache(); });
    if (std::exchange(isUpdateScheduled, true)) return;
    app.loop.Delay(*this, updateDelay, [this] {
        isUpdateScheduled = false;
        conversationListChanged.Emit();
    });
}

std::string ConversationList::GetConversationCacheKey() const {
    const Data& data = app.Get<Data>();
    return data.me ? "Conversations:" + std::to_string(data.MyUserId()) : "";
}

void ConversationList::LoadConversationCache() {
    const std::string cachedJson = app.Get<Storage>().GetString(GetConversationCacheKey());
    if (const auto cachedConversations =
            records::TryFromJson<std::vector<Conversation>>(cachedJson))
        MergeConversationPage(*cachedConversations);
}

void ConversationList::SaveConversationCache() {
    if (cacheSaveTimer == 0) return;
    app.loop.Stop(std::exchange(cacheSaveTimer, 0));
    if (!app.Get<Data>().IsSignedIn(player)) return;
    std::vector<Conversation> allConversations = guildConversations;
    allConversations.insert(allConversations.end(), privateConversations.begin(),
                            privateConversations.end());
    app.Get<Storage>().SetString(GetConversationCacheKey(), records::ToJson(allConversations));
}
