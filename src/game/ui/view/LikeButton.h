#pragma once
#include "game/data/GSubjects.h"
#include "game/ui/view/UiKit.h"

struct StructUser;

// A heart button with which the player likes somebody, or removes the like. It has no effect on
// friends.
class LikeButton final : public Component {
public:
    LikeButton(Object& object, const StructUser& user);

private:
    bool IsLiked() const;
    void Like();

    Property<Relation::OptionalRelationship>& relation;
    const std::int32_t userId;
};
