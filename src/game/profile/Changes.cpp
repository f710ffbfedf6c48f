#include "game/profile/Changes.h"

#include "engine/core/Letters.h"
#include "engine/core/Numbers.h"
#include "game/data/Gain.h"

void Book(const Ledger& account, const InfoMeUpdateRequest& ask, Nothing) {
    StructProfile& profile = account.me.profile;
    const std::int32_t number = ReadNumber<std::int32_t>(ask.value).value_or(0);
    if (ask.key == "name") profile.name = VisibleName(ask.value);
    if (ask.key == "me") profile.me = ask.value;
    if (ask.key == "daily") profile.daily = ask.value;
    if (ask.key == "dream") profile.dream = ask.value;
    if (ask.key == "gender") profile.gender = number;
    if (ask.key == "city") profile.city = number;
}

static void Pass(const Ledger& account, int step) {
    std::int32_t& passed = account.me.profile.welcome;
    passed = std::max(passed, step);
}

// Neither the name nor the number is kept; its last digit but one is odd for men.
void Book(const Ledger& account, const WelcomeRealNameRequest& ask, Nothing) {
    account.me.profile.gender = ask.id.at(16) % 2 == 1 ? 1 : 2;
    Pass(account, 1);
}

void Book(const Ledger& account, const WelcomeNameRequest& ask, Nothing) {
    account.me.profile.name = VisibleName(ask.name);
    Pass(account, 2);
}

template <class Request>
static void ChangeLook(const Ledger& account, const Request& ask) {
    StructProfile& profile = account.me.profile;
    profile.hair = ask.hair;
    profile.hairColor = ask.hairColor;
    profile.eye = ask.eye;
    profile.eyeColor = ask.eyeColor;
    profile.skinColor = ask.skinColor;
}

void Book(const Ledger& account, const WelcomeAvatarRequest& ask, Nothing) {
    ChangeLook(account, ask);
    Pass(account, 3);
}

void Book(const Ledger& account, const UpdateAvatarRequest& ask, Nothing) {
    ChangeLook(account, ask);
}

void Book(const Ledger& account, const WelcomeImageRequest&, Nothing) { Pass(account, 4); }

static void ShowPhotos(const Ledger& account, const ImageData& photos) {
    for (std::size_t i = 0; i < std::min(std::size(photoPlaces), photos.imageList.size()); ++i)
        account.me.profile.*photoPlaces[i] = photos.imageList[i];
}

void Book(const Ledger& account, const ImageUploadRequest&, const ImageData& photos) {
    ShowPhotos(account, photos);
}

void Book(const Ledger& account, const DeleteImageRequest&, const ImageData& photos) {
    ShowPhotos(account, photos);
}

void Book(const Ledger& account, const SetOnlineVisibleRequest& ask, Nothing) {
    account.me.onlineVisible = ask.visible;
}

void Book(const Ledger& account, const OnboardingUpdateRequest&, const BasicClass& tasks) {
    account.me.dream.onboarding = tasks.content;
    Gain(account.me.profile.moon, moonForTask);
}

void Book(const Ledger& account, const DiffuseInputRequest&, Nothing) {
    Gain(account.me.profile.moon, moonForInvitation);
}

void Book(const Ledger& account, const SetActivityRequest&, const BasicClass& moon) {
    Gain(account.me.profile.moon, moon.Number().value_or(0));
}
