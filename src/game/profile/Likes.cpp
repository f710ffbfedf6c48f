#include "game/profile/Likes.h"

#include <algorithm>

#include "game/account/IsFinalResponse.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/StructUserRaw.h"

using enum RelationshipType;

// Returns nothing if the request fails or the player has signed out.
static Task<std::optional<RelationshipType>> FetchRelationship(App& app, int userId) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const Response<StructUserRaw> response = co_await app.Get<Api>().Call<InfoRequest>(userId);
    if (!response || !data.IsSignedIn(player)) co_return std::nullopt;
    co_return response.data.relationship;
}

static RelationshipType GetRelationshipAfterLike(RelationshipType current, bool isLike) {
    const bool isLiked = current == LIKEME || current == FRIEND;
    return isLike ? isLiked ? FRIEND : MELIKE : isLiked ? LIKEME : NONE;
}

static Task<Response<>> SetLiked(App& app, int userId, bool isLike) {
    const Data& data = app.Get<Data>();
    Relation& relation = app.Get<GSubjects>().relation;
    const std::weak_ptr<StructUser> player = data.me;
    const auto oldRelationship = relation.Get(userId).Get();
    if (oldRelationship) relation.Set(userId, GetRelationshipAfterLike(*oldRelationship, isLike));
    const auto newRelationship = relation.Get(userId).Get();

    // If the player taps several times, the requests are sent in order: this one waits until the
    // earlier ones about `userId` are done.
    const auto queuePosition =
        relation.unconfirmedLikes.insert(relation.unconfirmedLikes.end(), userId);
    const auto isFirstForUser = [&] {
        return std::find(relation.unconfirmedLikes.begin(), queuePosition, userId) == queuePosition;
    };
    if (!isFirstForUser()) co_await Until(app.loop, isFirstForUser);
    Response<> response;
    if (data.IsSignedIn(player)) {
        auto& api = app.Get<Api>();
        response = co_await (isLike ? api.Like(userId) : api.Dislike(userId));
    }
    // Only a refusal means for certain that nothing has changed. If the response was lost, or if
    // the server responds that the like exists already, the relationship is loaded again.
    const bool isRefused =
        response.status == RequestStatus::Refused && response.message != "Existed";
    std::optional<RelationshipType> actualRelationship;
    if (data.IsSignedIn(player) && (!oldRelationship || (!response && !isRefused)))
        actualRelationship = co_await FetchRelationship(app, userId);
    // If the player has tapped again since, the screen already shows the newer choice, which must
    // not be overwritten.
    const auto nextInQueue = relation.unconfirmedLikes.erase(queuePosition);
    const bool isLatest = std::find(nextInQueue, relation.unconfirmedLikes.end(), userId) ==
                          relation.unconfirmedLikes.end();
    if (!data.IsSignedIn(player) || !isLatest) co_return response;
    if (actualRelationship)
        relation.Set(userId, *actualRelationship);
    else if (oldRelationship && !response && relation.Get(userId).Get() == newRelationship)
        relation.Set(userId, *oldRelationship);
    co_return response;
}

Task<Response<>> Like(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), SetLiked(app, userId, true));
}

static Task<Response<>> SendFriendRemoval(App& app, int userId) {
    Relation& relation = app.Get<GSubjects>().relation;
    relation.lastRemovedFriend = userId;
    const Response<> response = co_await SetLiked(app, userId, false);
    if (!response && relation.Get(userId).Get() == FRIEND) relation.lastRemovedFriend = 0;
    co_return response;
}

Task<Response<>> RemoveFriend(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), SendFriendRemoval(app, userId));
}

static Task<Response<>> UnlikeUnlessFriends(App& app, int userId) {
    const std::optional<RelationshipType> actualRelationship =
        co_await FetchRelationship(app, userId);
    if (!actualRelationship) {
        ToastPlayer(app, noNetworkText);
        co_return {};
    }
    app.Get<GSubjects>().relation.Set(userId, *actualRelationship);
    if (actualRelationship == FRIEND) {
        ToastPlayer(app, "已经是好友了……");
        co_return {RequestStatus::Refused};
    }
    co_return co_await SetLiked(app, userId, false);
}

Task<Response<>> Unlike(App& app, int userId) {
    return RunDetached(app.loop, app.Get<Api>(), UnlikeUnlessFriends(app, userId));
}
