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

struct BeFriendRequest {
    static constexpr std::string_view path = "/api/befriend";
    using Data = NoData;
    std::int32_t toUserId = 0;
    std::string encodedUid;
    RECORD(BeFriendRequest, toUserId, encodedUid)
};

struct StarFriendRequest {
    static constexpr std::string_view path = "/api/friend/star";
    using Data = NoData;
    std::int32_t toUserId = 0;
    bool star = false;
    RECORD(StarFriendRequest, toUserId, star)
};

// The response contains the time when the player was last liked, in Unix seconds; 0 for never.
using LikeMeTimeRequest = EmptyRequest<"/api/like/likeme/time", BasicClass>;

struct FriendData {
    std::int32_t fromUser = 0, toUser = 0;  // the row shows `toUser`, or `fromUser` if that is 0
    std::int32_t isFriend = 0;
    std::string nickname, head;
    std::int64_t card = 0;
    bool online = false, star = false;
    std::int32_t guildId = 0;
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
    std::int32_t offset = 0;
    RECORD(FriendsPageRequest, offset)
};
using FriendsRequest = FriendsPageRequest<"/api/like/friend">;
using LikeMeRequest = FriendsPageRequest<"/api/like/likeme">;
using MeLikeRequest = FriendsPageRequest<"/api/like/melike">;

struct InfoSimple {
    std::int32_t id = 0;
    std::string name, image1;
    std::int64_t cardExpireAt = 0;
    RECORD(InfoSimple, id, name, image1, cardExpireAt)
    bool operator==(const InfoSimple&) const = default;
};

struct Users {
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

struct pantheonData {
    std::int32_t user = 0;
    std::string name, me;
    std::int32_t medal = 0, rankId = 0, liked = 0;
    std::string image;
    std::int64_t card = 0;
    std::int32_t score = 0;  // players with the same score have the same rank
    RECORD(pantheonData, user, name, me, medal, rankId, liked, image, card, score)
};

struct pantheonsData {
    std::vector<pantheonData> pantheon;
    std::int32_t me = 0;       // rank of the player who has sent the request
    std::int32_t myValue = 0;  // medals or score of the player who has sent the request
    std::int32_t totalUsers = 0;
    RECORD(pantheonsData, pantheon, me, myValue, totalUsers)
};

// Requests a page of the leaderboard by medals, or of the one by equipment score. If `city` is set,
// it is the number of a province, and only players from there are listed.
template <EndpointPath requestPath>
struct LeaderboardPageRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = pantheonsData;
    std::int32_t page = 0;
    std::optional<std::int32_t> city;
    RECORD(LeaderboardPageRequest, page, city)
};
using RankRequest = LeaderboardPageRequest<"/api/rank">;
using RankEquipRequest = LeaderboardPageRequest<"/api/rank/equip">;

struct ReportRequest {
    static constexpr std::string_view path = "/api/report";
    static constexpr std::size_t maxContentBytes = 2000;
    using Data = NoData;
    std::int32_t userIdReport = 0;
    std::string content;
    std::int32_t type = 0;
    RECORD(ReportRequest, userIdReport, content, type)
};

struct PushToGuildRequest {
    static constexpr std::string_view path = "/api/push/guild";
    using Data = NoData;
    std::int32_t guildId = 0;
    RECORD(PushToGuildRequest, guildId)
};

// Reports which player has invited the sender of this request to the game.
struct DiffuseInputRequest {
    static constexpr std::string_view path = "/api/diffuse/input";
    using Data = NoData;
    std::int32_t fromUserId = 0;
    RECORD(DiffuseInputRequest, fromUserId)
};

// Succeeds if the player has not reported yet who has invited them. See DiffuseInputRequest.
using DiffuseHistoryRequest = EmptyRequest<"/api/diffuse/history", NoData>;

using SetActivityRequest = EmptyRequest<"/api/activity", BasicClass>;
using DownloadRequest = EmptyRequest<"/api/download", BasicClass>;
using QQGroupURLRequest = EmptyRequest<"/api/group", BasicClass>;
using QQGroupNumberRequest = EmptyRequest<"/api/group/number", BasicClass>;
using DouyinGroupRequest = EmptyRequest<"/api/group/douyin", BasicClass>;

struct DouyinActiveRequest {
    static constexpr std::string_view path = "/api/ad/douyin/active";
    using Data = NoData;
    std::string account, ad, clueToken;
    RECORD(DouyinActiveRequest, account, ad, clueToken)
};

struct ReferenceActiveRequest {
    static constexpr std::string_view path = "/api/ad/reference/active";
    using Data = NoData;
    std::string reference;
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
    std::int32_t platform = 0;
    RECORD(CheckMessageRequest, toUserId, groupId, content, platform)
};
