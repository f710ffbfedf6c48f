#include "game/battle/fighters/view/ProfileImage.h"

#include "game/battle/fighters/view/RotatablePortrait.h"
#include "game/data/StructUser.h"

void ShowProfileImage(Rect& frame, const StructUser& user, ImageType size) {
    Rect& photo = frame.AddChild("face");
    photo.setTransform(frame.size.x, frame.size.y, 0, 0);
    const auto& images = user.profile.images;
    if (!images.empty() && !images[0].empty())
        LoadUrlAndInto(photo.Add<Image>(), images[0], size);
    else
        photo.Add<RotatablePortrait>().Show(user);
}
