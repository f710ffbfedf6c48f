#include "game/profile/Likes.h"

#include <algorithm>

#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/GSubjects.h"

using enum RelationshipType;

// Nothing when the game server does not say, or the player has signed out.
static Task<std::optional<RelationshipType>> AskHow(App& app, int userId) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const Outcome<StructUserRaw> told = co_await app.Get<Api>().Ask<InfoRequest>(userId);
    if (!told || !data.IsSignedIn(player)) co_return std::nullopt;
    co_return told.data.relationship;
}

static RelationshipType After(RelationshipType now, bool likes) {
    const bool isLiked = now == LIKEME || now == FRIEND;
    return likes ? isLiked ? FRIEND : MELIKE : isLiked ? LIKEME : NONE;
}

static Task<Outcome<>> Change(App& app, int userId, bool likes) {
    const Data& data = app.Get<Data>();
    Relation& relation = app.Get<GSubjects>().relation;
    const std::weak_ptr<StructUser> player = data.me;
    const auto before = relation.Get(userId).Get();
    if (before) relation.Set(userId, After(*before, likes));
    const auto shown = relation.Get(userId).Get();

    // After what was tapped before, which may have to be asked again.
    const auto turn = relation.changing.insert(relation.changing.end(), userId);
    const auto isDue = [&] { return std::find(relation.changing.begin(), turn, userId) == turn; };
    if (!isDue()) co_await Until(app.loop, isDue);
    Outcome<> outcome;
    if (data.IsSignedIn(player)) {
        auto& api = app.Get<Api>();
        outcome = co_await (likes ? api.Like(userId) : api.Dislike(userId));
    }
    // An earlier like may have counted, and so may one whose answer was lost.
    const bool isRefused = outcome.ending == Ending::Refused && outcome.message != "Existed";
    std::optional<RelationshipType> told;
    if (data.IsSignedIn(player) && (!before || (!outcome && !isRefused)))
        told = co_await AskHow(app, userId);
    // What was tapped since shows already.
    const auto next = relation.changing.erase(turn);
    const bool isLatest =
        std::find(next, relation.changing.end(), userId) == relation.changing.end();
    if (!data.IsSignedIn(player) || !isLatest) co_return outcome;
    if (told)
        relation.Set(userId, *told);
    else if (before && !outcome && relation.Get(userId).Get() == shown)
        relation.Set(userId, *before);
    co_return outcome;
}

Task<Outcome<>> Like(App& app, int userId) {
    return Entrust(app.loop, app.Get<Api>(), Change(app, userId, true));
}

static Task<Outcome<>> Delete(App& app, int userId) {
    Relation& relation = app.Get<GSubjects>().relation;
    relation.deleted = userId;
    const Outcome<> outcome = co_await Change(app, userId, false);
    if (!outcome && relation.Get(userId).Get() == FRIEND) relation.deleted = 0;
    co_return outcome;
}

Task<Outcome<>> EndFriendship(App& app, int userId) {
    return Entrust(app.loop, app.Get<Api>(), Delete(app, userId));
}

static Task<Outcome<>> UnlessFriends(App& app, int userId) {
    const std::optional<RelationshipType> told = co_await AskHow(app, userId);
    if (told) app.Get<GSubjects>().relation.Set(userId, *told);
    if (told == FRIEND) {
        ToastPlayer(app, "已经是好友了……");
        co_return {Ending::Refused};
    }
    co_return co_await Change(app, userId, false);
}

Task<Outcome<>> TakeBackLike(App& app, int userId) {
    return Entrust(app.loop, app.Get<Api>(), UnlessFriends(app, userId));
}
