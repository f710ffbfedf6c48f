#include "game/profile/ProfileChanges.h"

#include "engine/core/Numbers.h"
#include "engine/core/Unicode.h"
#include "game/data/AddClamped.h"

void ApplyChange(const AccountState& account, const InfoMeUpdateRequest& ask, Nothing) {
    StructProfile& profile = account.me.profile;
    const std::int32_t number = ReadNumber<std::int32_t>(ask.value).value_or(0);
    if (ask.key == "name") profile.name = NormalizeName(ask.value);
    if (ask.key == "me") profile.me = ask.value;
    if (ask.key == "daily") profile.daily = ask.value;
    if (ask.key == "dream") profile.dream = ask.value;
    if (ask.key == "gender") profile.gender = number;
    if (ask.key == "city") profile.city = number;
}

static void CompleteWelcomeStep(const AccountState& account, int step) {
    std::int32_t& passed = account.me.profile.welcome;
    passed = std::max(passed, step);
}

// Stores neither the name nor the id number, only the gender: the number's second-to-last digit is
// odd for men.
void ApplyChange(const AccountState& account, const WelcomeRealNameRequest& ask, Nothing) {
    account.me.profile.gender = ask.id.at(16) % 2 == 1 ? 1 : 2;
    CompleteWelcomeStep(account, 1);
}

void ApplyChange(const AccountState& account, const WelcomeNameRequest& ask, Nothing) {
    account.me.profile.name = NormalizeName(ask.name);
    CompleteWelcomeStep(account, 2);
}

template <class Request>
static void ChangeLook(const AccountState& account, const Request& ask) {
    StructProfile& profile = account.me.profile;
    profile.hair = ask.hair;
    profile.hairColor = ask.hairColor;
    profile.eye = ask.eye;
    profile.eyeColor = ask.eyeColor;
    profile.skinColor = ask.skinColor;
}

void ApplyChange(const AccountState& account, const WelcomeAvatarRequest& ask, Nothing) {
    ChangeLook(account, ask);
    CompleteWelcomeStep(account, 3);
}

void ApplyChange(const AccountState& account, const UpdateAvatarRequest& ask, Nothing) {
    ChangeLook(account, ask);
}

void ApplyChange(const AccountState& account, const WelcomeImageRequest&, Nothing) {
    CompleteWelcomeStep(account, 4);
}

static void SetPhotos(const AccountState& account, const ImageData& photos) {
    for (std::size_t i = 0; i < std::min(std::size(photoFields), photos.imageList.size()); ++i)
        account.me.profile.*photoFields[i] = photos.imageList[i];
}

void ApplyChange(const AccountState& account, const ImageUploadRequest&, const ImageData& photos) {
    SetPhotos(account, photos);
}

void ApplyChange(const AccountState& account, const DeleteImageRequest&, const ImageData& photos) {
    SetPhotos(account, photos);
}

void ApplyChange(const AccountState& account, const SetOnlineVisibleRequest& ask, Nothing) {
    account.me.onlineVisible = ask.visible;
}

void ApplyChange(const AccountState& account, const OnboardingUpdateRequest&,
                 const BasicClass& tasks) {
    account.me.dream.onboarding = tasks.content;
    AddClamped(account.me.profile.moon, moonForTask);
}

void ApplyChange(const AccountState& account, const DiffuseInputRequest&, Nothing) {
    AddClamped(account.me.profile.moon, moonForInvitation);
}

void ApplyChange(const AccountState& account, const SetActivityRequest&, const BasicClass& moon) {
    AddClamped(account.me.profile.moon, moon.Number().value_or(0));
}
