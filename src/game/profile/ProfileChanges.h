#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/SocialRequests.h"

// These apply an accepted request about the player's profile or the steps of the sign-up to the
// account.

void ApplyChange(const AccountState& account, const InfoMeUpdateRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const WelcomeRealNameRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const WelcomeNameRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const WelcomeAvatarRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const WelcomeImageRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const UpdateAvatarRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const ImageUploadRequest& ask,
                 const ImageData& photos);
void ApplyChange(const AccountState& account, const DeleteImageRequest& ask,
                 const ImageData& photos);
void ApplyChange(const AccountState& account, const SetOnlineVisibleRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const OnboardingUpdateRequest& ask,
                 const BasicClass& tasks);
void ApplyChange(const AccountState& account, const DiffuseInputRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const SetActivityRequest& ask,
                 const BasicClass& moon);

constexpr int moonForTask = 100, moonForInvitation = 100;

// The fields with photos, in the order in which other players see them.
inline constexpr std::string StructProfile::*photoFields[] = {
    &StructProfile::image1, &StructProfile::image2, &StructProfile::image3,
    &StructProfile::image4, &StructProfile::image5, &StructProfile::image6};
