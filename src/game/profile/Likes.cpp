#include "game/profile/Likes.h"

#include <algorithm>

#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/GSubjects.h"

using enum RelationshipType;

// Returns nothing if the game server does not respond or the player has signed out.
static Task<std::optional<RelationshipType>> FetchRelationship(App& app, int userId) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const Response<StructUserRaw> told = co_await app.Get<Api>().Call<InfoRequest>(userId);
    if (!told || !data.IsSignedIn(player)) co_return std::nullopt;
    co_return told.data.relationship;
}

static RelationshipType NextRelationship(RelationshipType now, bool likes) {
    const bool isLiked = now == LIKEME || now == FRIEND;
    return likes ? isLiked ? FRIEND : MELIKE : isLiked ? LIKEME : NONE;
}

static Task<Response<>> SetLiked(App& app, int userId, bool likes) {
    const Data& data = app.Get<Data>();
    Relation& relation = app.Get<GSubjects>().relation;
    const std::weak_ptr<StructUser> player = data.me;
    const auto before = relation.Get(userId).Get();
    if (before) relation.Set(userId, NextRelationship(*before, likes));
    const auto shown = relation.Get(userId).Get();

    // Waits until earlier taps for the same player have been sent, which may take several attempts.
    const auto turn = relation.pendingLikes.insert(relation.pendingLikes.end(), userId);
    const auto isDue = [&] {
        return std::find(relation.pendingLikes.begin(), turn, userId) == turn;
    };
    if (!isDue()) co_await Until(app.loop, isDue);
    Response<> outcome;
    if (data.IsSignedIn(player)) {
        auto& api = app.Get<Api>();
        outcome = co_await (likes ? api.Like(userId) : api.Dislike(userId));
    }
    // The server may have accepted the like even without a success: if the response was lost, or if
    // an earlier like exists already. Then the relationship is loaded again.
    const bool isRefused = outcome.status == RequestStatus::Refused && outcome.message != "Existed";
    std::optional<RelationshipType> told;
    if (data.IsSignedIn(player) && (!before || (!outcome && !isRefused)))
        told = co_await FetchRelationship(app, userId);
    // If the player has tapped again since, the screen already shows that newer choice.
    const auto next = relation.pendingLikes.erase(turn);
    const bool isLatest =
        std::find(next, relation.pendingLikes.end(), userId) == relation.pendingLikes.end();
    if (!data.IsSignedIn(player) || !isLatest) co_return outcome;
    if (told)
        relation.Set(userId, *told);
    else if (before && !outcome && relation.Get(userId).Get() == shown)
        relation.Set(userId, *before);
    co_return outcome;
}

Task<Response<>> Like(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), SetLiked(app, userId, true));
}

static Task<Response<>> Delete(App& app, int userId) {
    Relation& relation = app.Get<GSubjects>().relation;
    relation.deleted = userId;
    const Response<> outcome = co_await SetLiked(app, userId, false);
    if (!outcome && relation.Get(userId).Get() == FRIEND) relation.deleted = 0;
    co_return outcome;
}

Task<Response<>> RemoveFriend(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), Delete(app, userId));
}

static Task<Response<>> UnlikeUnlessFriends(App& app, int userId) {
    const std::optional<RelationshipType> told = co_await FetchRelationship(app, userId);
    if (told) app.Get<GSubjects>().relation.Set(userId, *told);
    if (told == FRIEND) {
        ToastPlayer(app, "已经是好友了……");
        co_return {RequestStatus::Refused};
    }
    co_return co_await SetLiked(app, userId, false);
}

Task<Response<>> Unlike(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), UnlikeUnlessFriends(app, userId));
}
