#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/SocialRequests.h"

// What players tell of themselves, and their first steps.

void Book(const Ledger& account, const InfoMeUpdateRequest& ask, Nothing);
void Book(const Ledger& account, const WelcomeRealNameRequest& ask, Nothing);
void Book(const Ledger& account, const WelcomeNameRequest& ask, Nothing);
void Book(const Ledger& account, const WelcomeAvatarRequest& ask, Nothing);
void Book(const Ledger& account, const WelcomeImageRequest& ask, Nothing);
void Book(const Ledger& account, const UpdateAvatarRequest& ask, Nothing);
void Book(const Ledger& account, const ImageUploadRequest& ask, const ImageData& photos);
void Book(const Ledger& account, const DeleteImageRequest& ask, const ImageData& photos);
void Book(const Ledger& account, const SetOnlineVisibleRequest& ask, Nothing);
void Book(const Ledger& account, const OnboardingUpdateRequest& ask, const BasicClass& tasks);
void Book(const Ledger& account, const DiffuseInputRequest& ask, Nothing);
void Book(const Ledger& account, const SetActivityRequest& ask, const BasicClass& moon);

constexpr int moonForTask = 100, moonForInvitation = 100;

// In the order in which others see them.
inline constexpr std::string StructProfile::*photoPlaces[] = {
    &StructProfile::image1, &StructProfile::image2, &StructProfile::image3,
    &StructProfile::image4, &StructProfile::image5, &StructProfile::image6};
