/*
 * Sends likes and friend requests and fetches lists of players and leaderboards. Likes, friend
 * requests and leaderboards show the player a message on failure, while the player lists leave
 * that to the caller. The list shown on screen is chosen by a FriendsVsType, which is first
 * translated into a UserList and then into one of three requests.
 */
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/SocialRequests.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"

static constexpr auto noLeaderboardText = "获取排行榜遇到了一些问题……";

Task<Response<>> Api::Like(int userId) {
    return WithErrorToast(Call<LikeRequest>(userId), noNetworkText,
                          {{"Existed", "已经赞过了……"}, {"NoUserExisted", "没有这个玩家……"}});
}

Task<Response<>> Api::BeFriend(int userId, std::string encodedUid) {
    return WithErrorToast(Call<BeFriendRequest>(userId, encodedUid), noNetworkText,
                          {{"Existed", "已经是好友了……"}, {"NoUserExisted", "没有这个玩家……"}});
}

Task<Response<>> Api::Dislike(int userId) {
    return WithErrorToast(Call<DislikeRequest>(userId), noNetworkText);
}

Task<Response<FriendsListData>> Api::GetUserListAsync(UserList list, int offset) {
    switch (list) {
        case UserList::MeLike:
            return Call<MeLikeRequest>(offset);
        case UserList::LikeMe:
            return Call<LikeMeRequest>(offset);
        default:
            return Call<FriendsRequest>(offset);
    }
}

UserList ToUserList(FriendsVsType type) {
    // Every type other than LikeMe and MeLike becomes Friends, so types without a list must be
    // sorted out beforehand, as GetUserListAsync does.
    return type == FriendsVsType::LikeMe   ? UserList::LikeMe
           : type == FriendsVsType::MeLike ? UserList::MeLike
                                           : UserList::Friends;
}

Task<std::vector<FriendData>> Api::GetUserListAsync(FriendsVsType type, int offset) {
    // Relies on the order of the enum: Invite and whatever follows it have no list on the server
    // and give an empty result without a request. A new type with a list belongs before Invite.
    if (type >= FriendsVsType::Invite) co_return {};
    const Response<FriendsListData> page = co_await GetUserListAsync(ToUserList(type), offset);
    // The status is dropped here. Callers that must tell a failure from an empty page need the
    // overload that takes a UserList.
    co_return page.data.users;
}

// Returns the province whose leaderboard is requested, or nothing for the world's. A city's number
// starts with that of its province, and all players of a province share a leaderboard.
static std::optional<std::int32_t> RequestedProvince(const Data& data, bool isCity) {
    // Without a signed-in player there is no city to go by, so even a city leaderboard falls back
    // to the world's.
    if (!isCity || !data.me) return {};
    // Integer division cuts off the last two digits: city 4403 gives province 44.
    return data.me->profile.city / 100;
}

Task<Response<pantheonsData>> Api::Rank(int page, bool isCity) {
    return WithErrorToast(Call<RankRequest>(page, RequestedProvince(data, isCity)),
                          noLeaderboardText);
}

Task<Response<pantheonsData>> Api::RankEquip(int page, bool isCity) {
    return WithErrorToast(Call<RankEquipRequest>(page, RequestedProvince(data, isCity)),
                          noLeaderboardText);
}
