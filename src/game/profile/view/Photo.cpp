#include "game/profile/view/Photo.h"

#include "game/account/Account.h"
#include "game/battle/run/BattleData.h"
#include "game/data/GSubjects.h"
#include "game/kit/view/Dialog.h"
#include "game/kit/view/NetImage.h"
#include "game/kit/view/PlaySFX.h"

namespace {

class Photo : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    void AddLike(int userId);
};

void Photo::Start() {
    isSilent = true;
    Open(51, Back::Always);
    const StructUser* companion = app.Get<BattleData>().GetFriendUserData();
    if (!companion) return;
    auto& image = holder.AddChild("image").Place(39, 39, 2, 4).Add<Image>("empty");
    image.radius = ui.Dp(1.5f);
    const auto& images = companion->profile.images;
    LoadUrlAndInto(image, images.empty() ? "" : images[0], ImageType::l1024Square);
    auto& relation = app.Get<GSubjects>().relation;
    if (relation.Get(companion->userId).Get() == RelationshipType::NONE)
        relation.Set(companion->userId, companion->relationship);
    if (companion->relationship != RelationshipType::FRIEND) AddLike(companion->userId);
}

void Photo::AddLike(int userId) {
    Rect& button = holder.AddChild("button").Place(4, 4, 19.5f, 45);
    auto& heart = button.Add<Image>("like");
    auto& relation = app.Get<GSubjects>().relation.Get(userId);
    const auto isLiked = [&relation] {
        return relation.Get() == RelationshipType::MELIKE ||
               relation.Get() == RelationshipType::FRIEND;
    };
    relation.Watch(*this, [&heart, isLiked](RelationshipType) {
        heart.color = isLiked() ? UiKit::red : UiKit::blackLight;
    });
    button.onClick = [this, isLiked, userId] {
        auto& account = app.Get<Account>();
        PlaySFX(app, isLiked() ? "close" : "like");
        (void)(isLiked() ? account.Dislike(userId) : account.Like(userId));
    };
}

}  // namespace

void ShowPhotoOfCompanion(App& app) { Open<Photo>(app, "Photo"); }
