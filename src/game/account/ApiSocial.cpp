#include "game/account/Answered.h"
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"

static constexpr auto noRanking = "获取排行榜遇到了一些问题……";

Task<Outcome<>> Api::Like(int userId) {
    return OrToast(Ask<LikeRequest>(userId), noNetwork,
                   {{"Existed", "已经赞过了……"}, {"NoUserExisted", "没有这个玩家……"}});
}

Task<Outcome<>> Api::BeFriend(int userId, std::string encodedUid) {
    return OrToast(Ask<BeFriendRequest>(userId, encodedUid), noNetwork,
                   {{"Existed", "已经是好友了……"}, {"NoUserExisted", "没有这个玩家……"}});
}

Task<Outcome<>> Api::Dislike(int userId) { return OrToast(Ask<DislikeRequest>(userId), noNetwork); }

Task<Outcome<FriendsListData>> Api::GetUserListAsync(UserList list, int offset) {
    switch (list) {
        case UserList::MeLike:
            return Ask<MeLikeRequest>(offset);
        case UserList::LikeMe:
            return Ask<LikeMeRequest>(offset);
        default:
            return Ask<FriendsRequest>(offset);
    }
}

UserList ListOf(FriendsVsType type) {
    return type == FriendsVsType::LikeMe   ? UserList::LikeMe
           : type == FriendsVsType::MeLike ? UserList::MeLike
                                           : UserList::Friends;
}

Task<std::vector<FriendData>> Api::GetUserListAsync(FriendsVsType type, int offset) {
    if (type >= FriendsVsType::Invite) co_return {};
    const Outcome<FriendsListData> page = co_await GetUserListAsync(ListOf(type), offset);
    co_return page.data.users;
}

// A city's number begins with that of its province, whose players rank together.
static std::optional<std::int32_t> Province(const Data& data, bool isCity) {
    if (!isCity || !data.me) return {};
    return data.me->profile.city / 100;
}

Task<Outcome<pantheonsData>> Api::Rank(int page, bool isCity) {
    return OrToast(Ask<RankRequest>(page, Province(data, isCity)), noRanking);
}

Task<Outcome<pantheonsData>> Api::RankEquip(int page, bool isCity) {
    return OrToast(Ask<RankEquipRequest>(page, Province(data, isCity)), noRanking);
}
