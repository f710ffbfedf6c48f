#pragma once
#include "game/account/requests/Question.h"
#include "game/data/StructUserRaw.h"

// Two friends team up. Player 1 is who created the invitation.

// The partner.
struct InviteAcceptModel {
    StructProfile profile;
    std::vector<StructItem> item;
    std::int32_t id = 0;    // of the invitation
    std::int64_t card = 0;  // when their season card ends
    RECORD(InviteAcceptModel, profile, item, id, card)
};

using InviteClearRequest = Question<"/api/invite/clear", Nothing>;

struct InviteCreateModel {
    std::int32_t id = 0;
    std::string activityId;
    RECORD(InviteCreateModel, id, activityId)
};

struct InviteCreateRequest {
    static constexpr std::string_view path = "/api/invite/create";
    using Data = InviteCreateModel;
    bool fromDouyinMini = false;
    std::int32_t version = 0;  // of the app
    RECORD(InviteCreateRequest, fromDouyinMini, version)
};

template <PathText askedAt>
struct InviteStep {
    static constexpr std::string_view path = askedAt.text;
    using Data = Nothing;
    bool isP1 = false;
    std::string idInvite;
    RECORD(InviteStep, isP1, idInvite)
};
using InviteReadyRequest = InviteStep<"/api/invite/ready">;
using InviteQuitRequest = InviteStep<"/api/invite/quit">;

struct InviteAcceptRequest {
    static constexpr std::string_view path = "/api/invite/accept";
    using Data = InviteAcceptModel;
    std::string toUserId;
    std::int32_t version = 0;  // of the app
    std::string idInvite;
    RECORD(InviteAcceptRequest, toUserId, version, idInvite)
};

struct InviteApprovedRequest {
    static constexpr std::string_view path = "/api/invite/approved";
    using Data = InviteAcceptModel;
    std::string idInvite;
    RECORD(InviteApprovedRequest, idInvite)
};
