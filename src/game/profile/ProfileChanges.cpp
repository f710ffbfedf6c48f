#include "game/profile/ProfileChanges.h"

#include "engine/core/Numbers.h"
#include "engine/core/Unicode.h"
#include "game/data/AddClamped.h"
#include "game/data/StructMe.h"
#include "game/data/StructProfile.h"

void ApplyChange(const AccountState& account, const InfoMeUpdateRequest& request, NoData) {
    StructProfile& profile = account.me.profile;
    const std::int32_t number = ReadNumber<std::int32_t>(request.value).value_or(0);
    if (request.key == "name") profile.name = NormalizeName(request.value);
    if (request.key == "me") profile.me = request.value;
    if (request.key == "daily") profile.daily = request.value;
    if (request.key == "dream") profile.dream = request.value;
    if (request.key == "gender") profile.gender = number;
    if (request.key == "city") profile.city = number;
}

static void CompleteWelcomeStep(const AccountState& account, int step) {
    std::int32_t& completedStep = account.me.profile.welcome;
    completedStep = std::max(completedStep, step);
}

// Stores neither the name nor the id number, only the gender: the number's second-to-last digit is
// odd for men.
void ApplyChange(const AccountState& account, const WelcomeRealNameRequest& request, NoData) {
    account.me.profile.gender = request.id.at(16) % 2 == 1 ? 1 : 2;
    CompleteWelcomeStep(account, 1);
}

void ApplyChange(const AccountState& account, const WelcomeNameRequest& request, NoData) {
    account.me.profile.name = NormalizeName(request.name);
    CompleteWelcomeStep(account, 2);
}

template <class Request>
static void ChangeAppearance(const AccountState& account, const Request& request) {
    StructProfile& profile = account.me.profile;
    profile.hair = request.hair;
    profile.hairColor = request.hairColor;
    profile.eye = request.eye;
    profile.eyeColor = request.eyeColor;
    profile.skinColor = request.skinColor;
}

void ApplyChange(const AccountState& account, const WelcomeAvatarRequest& request, NoData) {
    ChangeAppearance(account, request);
    CompleteWelcomeStep(account, 3);
}

void ApplyChange(const AccountState& account, const UpdateAvatarRequest& request, NoData) {
    ChangeAppearance(account, request);
}

void ApplyChange(const AccountState& account, const WelcomeImageRequest&, NoData) {
    CompleteWelcomeStep(account, 4);
}

static void SetProfilePhotos(const AccountState& account, const ImageData& photos) {
    for (std::size_t i = 0; i < std::min(std::size(photoFields), photos.imageList.size()); ++i)
        account.me.profile.*photoFields[i] = photos.imageList[i];
}

void ApplyChange(const AccountState& account, const ImageUploadRequest&, const ImageData& photos) {
    SetProfilePhotos(account, photos);
}

void ApplyChange(const AccountState& account, const DeleteImageRequest&, const ImageData& photos) {
    SetProfilePhotos(account, photos);
}

void ApplyChange(const AccountState& account, const SetOnlineVisibleRequest& request, NoData) {
    account.me.onlineVisible = request.visible;
}

void ApplyChange(const AccountState& account, const OnboardingUpdateRequest&,
                 const BasicClass& tasks) {
    account.me.dream.onboarding = tasks.content;
    AddClamped(account.me.profile.moon, moonForTask);
}

void ApplyChange(const AccountState& account, const DiffuseInputRequest&, NoData) {
    AddClamped(account.me.profile.moon, moonForInvitation);
}

void ApplyChange(const AccountState& account, const ClaimSnowballRewardsRequest&,
                 const BasicClass& moon) {
    AddClamped(account.me.profile.moon, moon.ToNumber().value_or(0));
}
