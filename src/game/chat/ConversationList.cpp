#include "game/chat/ConversationList.h"

#include "engine/core/Numbers.h"
#include "engine/core/Storage.h"
#include "engine/records/Json.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/data/StructMe.h"

static auto Find(std::vector<Conversation>& list, std::string_view id) {
    return std::ranges::find(list, id, &Conversation::conversationID);
}

// Same order as on the game server: pinned friends first, then the latest change.
static constexpr auto IsAbove = [](const auto& one, const auto& other) {
    return std::pair(one.isPinned, one.moved) > std::pair(other.isPinned, other.moved);
};

ConversationList::ConversationList(App& app)
    : app(app), im(app.Get<ImClient>()), player(app.Get<Data>().me) {
    Restore();
    im.conversationsChanged.Listen(*this, [this](const auto& news) {
        if (isLoading) pendingChanges.insert(pendingChanges.end(), news.begin(), news.end());
        Update(news);
    });
    im.newMessages.Listen(*this, [this](const auto& messages) {
        for (const ChatMessage& message : messages) OnMessage(message);
    });
    im.sent.Listen(*this, [this](const auto& message) { OnMessage(message); });
    app.Get<Data>().account.Watch(*this, &StructMe::guild,
                                  [this](const auto&) { Update(std::exchange(ofOtherGuild, {})); });
    im.hasLoginChat.Watch(*this, [this](ImClient::IMStatus status) {
        if (status == ImClient::IMStatus::SUCCESS && !hasLoadedOnce) LoadMore();
    });
    app.Get<Api>().loggingOut.Listen(*this, [this] {
        Save();
        player.reset();
    });
}

ConversationList::~ConversationList() { Save(); }

// --- loading pages of conversations

// Does nothing before the chat login: changes are only reported from then on, so a page that was
// loaded earlier could miss some.
void ConversationList::LoadMore() {
    if (im.HasLogin() && hasMore && !std::exchange(isLoading, true))
        app.loop.Run(*this, LoadPage());
}

Task<> ConversationList::LoadPage() {
    constexpr double pause = 3;
    Response<Conversations> page;
    while (!(page = co_await im.GetConversations(nextPage))) co_await Seconds(app.loop, pause);
    isLoading = false;
    AddPage(page.data.conversations);
}

// Changes that arrived after the page was requested may be missing in it, so they are applied
// again.
void ConversationList::AddPage(const std::vector<Conversation>& page) {
    hasMore = page.size() == std::size_t(nextPage.count);
    if (!std::exchange(hasLoadedOnce, true)) groups.clear(), others.clear();
    if (hasMore) nextPage = {.isPinned = page.back().isPinned, .moved = page.back().moved};
    Merge(page);
    Update(std::exchange(pendingChanges, {}));
}

void ConversationList::Merge(const std::vector<Conversation>& page) {
    for (const Conversation& one : page)
        if (one.conversationType == SessionType::Group)
            TakeGroup(one);
        else if (Find(others, one.conversationID) == others.end())
            Put(one);
}

void ConversationList::TakeGroup(const Conversation& one) {
    (IsOwnGuild(one) ? groups : ofOtherGuild) = {one};
}

void ConversationList::Put(const Conversation& one) {
    others.insert(std::ranges::upper_bound(others, one, IsAbove), one);
}

// Keeps a conversation that has newer messages than the deletion: the response to a deletion may
// arrive late.
void ConversationList::Remove(const Conversation& deleted) {
    for (auto* list : {&groups, &ofOtherGuild, &others})
        std::erase_if(*list, [&](const Conversation& one) {
            const bool isOlder = deleted.moved == 0 || one.moved < deleted.moved;
            return isOlder && one.conversationID == deleted.conversationID;
        });
}

// --- applying changes

// Skips conversations that belong below the loaded pages, such as an old one whose friend has a new
// name: they appear when their page is loaded.
void ConversationList::Update(const std::vector<Conversation>& news) {
    if (!hasLoadedOnce) return;
    std::erase_if(groups, [this](const Conversation& one) { return !IsOwnGuild(one); });
    for (Conversation one : news) {
        if (one.isDeleted) {
            Remove(one);
            continue;
        }
        if (one.conversationType == SessionType::Group) {
            TakeGroup(one);
            continue;
        }
        const auto listed = Find(others, one.conversationID);
        const bool isListed = listed != others.end();
        const bool isSame =
            isListed && listed->latestMsg == one.latestMsg && listed->isPinned == one.isPinned;
        // Host apps set no sort key.
        if (one.moved == 0) one.moved = isSame ? listed->moved : AboveAll();
        if (isListed) others.erase(listed);
        if (!hasMore || !IsAbove(nextPage, one)) Put(one);
    }
    ScheduleUpdate();
}

std::int64_t ConversationList::AboveAll() const {
    std::int64_t top = 0;
    for (const Conversation& one : others) top = std::max(top, one.moved);
    return top + 1;
}

void ConversationList::MoveToTop(std::string_view conversationId, std::int64_t sortKey) {
    const auto listed = Find(others, conversationId);
    if (listed == others.end()) return;
    Conversation one = *listed;
    one.moved = sortKey == 0 ? AboveAll() : std::max(one.moved, sortKey);
    Update({one});
}

void ConversationList::OnMessage(const ChatMessage& message) {
    MoveToTop(GetConversationId(message),
              ReadNumber<std::int64_t>(message.serverMsgID).value_or(0));
}

bool ConversationList::IsOwnGuild(const Conversation& conversation) const {
    const Data& data = app.Get<Data>();
    const std::optional<Guild> guild = data.me ? data.me->guild.Get() : std::nullopt;
    return guild && guild->id > 0 && conversation.groupID == std::to_string(guild->id);
}

// --- cache for the next start

void ConversationList::ScheduleUpdate() {
    constexpr double window = 0.02, saveDelay = 3;  // seconds
    if (pendingSave == 0) pendingSave = app.loop.Delay(*this, saveDelay, [this] { Save(); });
    if (std::exchange(isRefreshDue, true)) return;
    app.loop.Delay(*this, window, [this] {
        isRefreshDue = false;
        changed.Emit();
    });
}

std::string ConversationList::CacheKey() const {
    const Data& data = app.Get<Data>();
    return data.me ? "Conversations:" + std::to_string(data.me->userId) : "";
}

void ConversationList::Restore() {
    const std::string kept = app.Get<Storage>().GetString(CacheKey());
    if (const auto known = records::TryFromJson<std::vector<Conversation>>(kept)) Merge(*known);
}

void ConversationList::Save() {
    if (pendingSave == 0) return;
    app.loop.Stop(std::exchange(pendingSave, 0));
    if (!app.Get<Data>().IsSignedIn(player)) return;
    std::vector<Conversation> all = groups;
    all.insert(all.end(), others.begin(), others.end());
    app.Get<Storage>().SetString(CacheKey(), records::ToJson(all));
}
