#include "game/guild/view/GuildAvatar.h"

#include "game/photos/view/Crop.h"
#include "game/photos/view/Gallery.h"
#include "game/photos/view/PhotoPicker.h"

void ChooseGuildAvatar(App& app, const WeakRefTarget& owner,
                       std::function<void(const std::string& name)> onChosen) {
    PickPicture(
        app, owner,
        [&app, ownerLifetime = Lifetime(owner), then = std::move(onChosen)](Bitmap picture) {
            auto& crop = Open<Crop>(app, "Crop", std::move(picture));
            crop.onCosUploadedSuccess = [ownerLifetime, then](const std::string& name) {
                if (!ownerLifetime.HasEnded()) then(name);
            };
            crop.Show();
        });
}

void ViewGuildAvatar(const Rect& thumbnail, const std::string& name) {
    Open<Gallery>(thumbnail.app, "Gallery",
                  std::vector{Gallery::Photo{name, thumbnail.GetScreenBox()}}, 0);
}
