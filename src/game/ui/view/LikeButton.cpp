#include "game/ui/view/LikeButton.h"

#include "game/account/Account.h"
#include "game/data/GSubjects.h"
#include "game/data/StructUser.h"
#include "game/profile/Likes.h"
#include "game/ui/view/PlaySFX.h"

LikeButton::LikeButton(Object& object, const StructUser& user)
    : Component(object),
      relation(app.Get<GSubjects>().relation.Get(user.userId)),
      userId(user.userId) {
    if (!relation.Get()) relation.Set(user.relationship);
    auto& heart = object.Add<Image>("like");
    relation.Watch(*this, [this, &heart](Relation::OptionalRelationship) {
        heart.color = IsLiked() ? UiKit::red : UiKit::blackLight;
    });
    heart.rect.onClick = [this] { Like(); };
}

bool LikeButton::IsLiked() const {
    return relation.Get() == RelationshipType::MELIKE || relation.Get() == RelationshipType::FRIEND;
}

void LikeButton::Like() {
    // Friends can only be removed elsewhere, after a confirmation.
    if (relation.Get() == RelationshipType::FRIEND) return;
    PlaySFX(app, IsLiked() ? "close" : "like");
    (void)(IsLiked() ? Unlike(app, userId) : ::Like(app, userId));
}
