#include "game/guild/view/GuildAvatar.h"

#include "game/photos/view/Crop.h"
#include "game/photos/view/Gallery.h"
#include "game/photos/view/PhotoPicker.h"

void ChooseGuildAvatar(App& app, const WeakRefTarget& owner,
                       std::function<void(const std::string& name)> then) {
    PickPicture(app, owner, [&app, life = Lifetime(owner), then = std::move(then)](Bitmap picture) {
        auto& crop = Open<Crop>(app, "Crop", std::move(picture));
        crop.onCosUploadedSuccess = [life, then](const std::string& name) {
            if (!life.HasEnded()) then(name);
        };
        crop.Show();
    });
}

void ViewGuildAvatar(const Rect& small, const std::string& name) {
    Open<Gallery>(small.app, "Gallery", std::vector{Gallery::Photo{name, small.ScreenBox()}}, 0);
}
