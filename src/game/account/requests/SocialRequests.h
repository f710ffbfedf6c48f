#pragma once
#include "game/account/requests/EmptyRequest.h"

template <EndpointPath requestPath>
struct PlayerRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = NoData;
    std::int32_t toUserId = 0;
    RECORD(PlayerRequest, toUserId)
};
using LikeRequest = PlayerRequest<"/api/like">;
using DislikeRequest = PlayerRequest<"/api/dislike">;
using PushRequest = PlayerRequest<"/api/push">;

struct BeFriendRequest {  // likes the player whose invitation link was opened
    static constexpr std::string_view path = "/api/befriend";
    using Data = NoData;
    std::int32_t toUserId = 0;
    std::string encodedUid;  // `toUserId` as the code that invitation links contain
    RECORD(BeFriendRequest, toUserId, encodedUid)
};

struct StarFriendRequest {  // marks a friend as a favourite with a star
    static constexpr std::string_view path = "/api/friend/star";
    using Data = NoData;
    std::int32_t toUserId = 0;
    bool star = false;
    RECORD(StarFriendRequest, toUserId, star)
};

// The response contains the time of the latest like for the player, in Unix seconds; 0 if nobody
// likes them.
using LikeMeTimeRequest = EmptyRequest<"/api/like/likeme/time", BasicClass>;

// A row in a list of friends or likes: a player or a guild. The player's ID is `toUser`, or
// `fromUser` if `toUser` is 0.
struct FriendData {
    std::int32_t fromUser = 0;  // the player who likes
    std::int32_t toUser = 0;    // the liked player
    std::int32_t isFriend = 0;  // 1 if both players like each other
    std::string nickname;       // name of the player or the guild
    std::string head;           // photo of the player or image of the guild
    std::int64_t card = 0;      // when the season card expires, in Unix seconds
    bool online = false;
    bool star = false;
    std::int32_t guildId = 0;  // 0 unless the row shows a guild
    RECORD(FriendData, fromUser, toUser, isFriend, nickname, head, card, online, star, guildId)
};

struct FriendsListData {
    std::vector<FriendData> users;
    RECORD(FriendsListData, users)
};

template <EndpointPath requestPath>
struct FriendsPageRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = FriendsListData;
    std::int32_t offset = 0;  // number of players on the previous pages
    RECORD(FriendsPageRequest, offset)
};
using FriendsRequest = FriendsPageRequest<"/api/like/friend">;
using LikeMeRequest = FriendsPageRequest<"/api/like/likeme">;
using MeLikeRequest = FriendsPageRequest<"/api/like/melike">;

struct InfoSimple {  // a player in a list of search results
    std::int32_t id = 0;
    std::string name;
    std::string image1;
    std::int64_t cardExpireAt = 0;  // when the season card expires, in Unix seconds
    RECORD(InfoSimple, id, name, image1, cardExpireAt)
    bool operator==(const InfoSimple&) const = default;
};

struct Users {  // a page of search results
    std::vector<InfoSimple> users;
    RECORD(Users, users)
};

struct SearchUserRequest {
    static constexpr std::string_view path = "/api/search/user";
    using Data = Users;
    std::string keyword;
    std::int32_t page = 0;
    RECORD(SearchUserRequest, keyword, page)
};

struct pantheonData {  // a player on a leaderboard
    std::int32_t user = 0;
    std::string name;
    std::string me;           // text that the player has written about themselves
    std::int32_t medal = 0;   // medals, which determine the player's level
    std::int32_t rankId = 0;  // not used
    std::int32_t liked = 0;   // 1 if the signed-in player likes this player
    std::string image;        // name of the player's photo
    std::int64_t card = 0;    // when the season card expires, in Unix seconds
    std::int32_t score = 0;   // equipment score
    RECORD(pantheonData, user, name, me, medal, rankId, liked, image, card, score)
};

struct pantheonsData {  // one page of a leaderboard
    std::vector<pantheonData> pantheon;
    // Rank and medals or score of the player who has sent the request. The rank is 0 if they are
    // not on the leaderboard.
    std::int32_t me = 0;
    std::int32_t myValue = 0;
    std::int32_t totalUsers = 0;
    RECORD(pantheonsData, pantheon, me, myValue, totalUsers)
};

// There is a leaderboard by medals and one by equipment score.
template <EndpointPath requestPath>
struct LeaderboardPageRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = pantheonsData;
    std::int32_t page = 0;
    std::optional<std::int32_t> city;  // number of a province: lists only players from there
    RECORD(LeaderboardPageRequest, page, city)
};
using RankRequest = LeaderboardPageRequest<"/api/rank">;
using RankEquipRequest = LeaderboardPageRequest<"/api/rank/equip">;

enum class ReportReason { Harassment, Idling };

struct ReportRequest {  // complains about another player
    static constexpr std::string_view path = "/api/report";
    static constexpr std::size_t maxComplaintBytes = 2000;
    using Data = NoData;
    std::int32_t userIdReport = 0;
    std::string content;
    std::int32_t type = 0;  // a ReportReason
    RECORD(ReportRequest, userIdReport, content, type)
};

struct PushToGuildRequest {  // alerts the members of a guild who are using another app
    static constexpr std::string_view path = "/api/push/guild";
    using Data = NoData;
    std::int32_t guildId = 0;
    RECORD(PushToGuildRequest, guildId)
};

struct DiffuseInputRequest {  // reports who has invited this player to the game
    static constexpr std::string_view path = "/api/diffuse/input";
    using Data = NoData;
    std::int32_t fromUserId = 0;
    RECORD(DiffuseInputRequest, fromUserId)
};

// Succeeds if the player has not reported yet who has invited them. See DiffuseInputRequest.
using DiffuseHistoryRequest = EmptyRequest<"/api/diffuse/history", NoData>;

using ClaimSnowballRewardsRequest = EmptyRequest<"/api/activity", BasicClass>;
using DownloadRequest = EmptyRequest<"/api/download", BasicClass>;
using QQGroupURLRequest = EmptyRequest<"/api/group", BasicClass>;
using QQGroupNumberRequest = EmptyRequest<"/api/group/number", BasicClass>;
using DouyinGroupRequest = EmptyRequest<"/api/group/douyin", BasicClass>;

struct DouyinActiveRequest {  // reports the advertisement through which the player has come
    static constexpr std::string_view path = "/api/ad/douyin/active";
    using Data = NoData;
    std::string account;    // account of the advertiser
    std::string ad;         // id of the advertisement
    std::string clueToken;  // id of the tap on the advertisement
    RECORD(DouyinActiveRequest, account, ad, clueToken)
};

struct ReferenceActiveRequest {  // reports the link through which the player has come
    static constexpr std::string_view path = "/api/ad/reference/active";
    using Data = NoData;
    std::string reference;  // code of the link with which the player has opened the game
    RECORD(ReferenceActiveRequest, reference)
};

// Checks whether the player may send this text. Either `toUserId` is set, or `groupId` for the chat
// of a guild.
struct CheckMessageRequest {
    static constexpr std::string_view path = "/api/im/message/check";
    using Data = NoData;
    std::optional<std::int32_t> toUserId;
    std::optional<std::string> groupId;
    std::string content;
    std::int32_t platform = 0;  // not used; always has this value
    RECORD(CheckMessageRequest, toUserId, groupId, content, platform)
};
