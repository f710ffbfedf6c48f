#include "game/ui/view/LikeHeart.h"

#include "game/account/Account.h"
#include "game/data/GSubjects.h"
#include "game/profile/Likes.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

void AddLikeHeart(Rect& rect, int user, RelationshipType relationship) {
    App& app = rect.app;
    auto& heart = rect.Add<Image>("like");
    const auto show = [&heart](RelationshipType now) {
        heart.rect.SetVisible(now != RelationshipType::FRIEND);
        heart.color = now == RelationshipType::MELIKE ? UiKit::red : UiKit::blackLight;
    };
    show(relationship);
    Relation& relation = app.Get<GSubjects>().relation;
    // `relationship` was just loaded or is kept up to date, so it replaces the stored value, which
    // may be older.
    relation.Get(user).Set(relationship);
    relation.changed.Listen(heart, [=](int changedUser, RelationshipType now) {
        if (changedUser == user) show(now);
    });
    OneClickRx(rect, [&app, &heart, user] {
        const bool isLiked = heart.color == UiKit::red;
        PlaySFX(app, isLiked ? "close" : "like");
        (void)(isLiked ? Unlike(app, user) : Like(app, user));
    });
}
