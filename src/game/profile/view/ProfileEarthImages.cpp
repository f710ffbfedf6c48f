#include "game/profile/view/ProfileEarthImages.h"

#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/photos/view/Crop.h"
#include "game/photos/view/Gallery.h"
#include "game/photos/view/PhotoPicker.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/WeakCallback.h"

ProfileEarthImages::ProfileEarthImages(Object& object, std::shared_ptr<StructUser> shownUser,
                                       int photoCount)
    : Component(object),
      ui(app.Get<UiKit>()),
      isMe(!shownUser),
      user(isMe ? app.Get<Data>().me : std::move(shownUser)) {
    for (int i = 0; i < photoCount; ++i) AddPhotoCell(i);
    if (!isMe) return;
    app.Get<Data>().account.Watch(*this, &StructMe::profile, [this](const StructProfile&) {
        for (int i = 0; i < std::ssize(cells); ++i) SetTransform(i);
    });
}

void ProfileEarthImages::AddPhotoCell(int index) {
    constexpr float cellSize = 12.25f;
    Rect& cell = GetOrAddRect(object).AddChild("ProfileEarthMaskCell");
    cell.Place(cellSize, cellSize, 2 + (1 + cellSize) * float(index % 3),
               2 + (1 + cellSize) * float(index / 3));
    auto& image = cell.Add<Image>();
    image.cornerRadius = ui.Dp(1.5f);
    cell.onClick = [this, index] { OnPhotoTapped(index); };
    Rect& button = cell.AddChild("Button").Place(3, 3, 8.75f, 8.75f);
    button.onClick = [this, index] { OnPhotoButtonTapped(index); };
    button.SetVisible(isMe);
    cells.push_back({&cell, &image, &button.Add<Image>()});
    SetTransform(index);
}

std::string ProfileEarthImages::GetPhotoName(int index) const {
    const auto& images = user->profile.images;
    return index < std::ssize(images) ? images[index] : "";
}

void ProfileEarthImages::SetTransform(int index) {
    const auto& [cell, image, button] = cells[index];
    const std::string name = GetPhotoName(index);
    button->picture = name.empty() ? "addImage" : "deleteImage";
    if (!name.empty()) image->color = UiKit::white;
    LoadUrlAndInto(*image, name, ImageType::s256Square);
    if (!name.empty()) return;
    image->picture = "";
    image->color = isMe ? UiKit::gray : UiKit::whiteLight;
}

void ProfileEarthImages::OnPhotoTapped(int index) {
    if (!GetPhotoName(index).empty()) return View(index);
    if (isMe) AddPhoto();
}

void ProfileEarthImages::View(int index) {
    std::vector<Gallery::Photo> photos;
    int current = 0;
    for (int i = 0; i < std::ssize(cells); ++i) {
        if (i == index) current = int(photos.size());
        if (!GetPhotoName(i).empty())
            photos.push_back({GetPhotoName(i), cells[i].cellRect->GetScreenBox()});
    }
    Open<Gallery>(app, "Gallery", std::move(photos), current);
}

void ProfileEarthImages::OnPhotoButtonTapped(int index) {
    GetPhotoName(index).empty() ? AddPhoto() : ConfirmDeletePhoto(index);
}

void ProfileEarthImages::AddPhoto() {
    PlaySFX(app, "tap");
    PickPicture(app, *this,
                [this](Bitmap photo) { Open<Crop>(app, "Crop", std::move(photo)).Show(); });
}

void ProfileEarthImages::ConfirmDeletePhoto(int index) {
    PlaySFX(app, "tap");
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"删除", WeakCallback(*this, [this, name = GetPhotoName(index)] {
             const auto& images = user->profile.images;
             if (images.size() - std::ranges::count(images, "") < 2)
                 return ToastPlayer(app, "至少需要一张照片……");
             app.loop.Run(*this, DeletePhoto(name));
         })}};
}

Task<> ProfileEarthImages::DeletePhoto(std::string name) {
    const LoadingOverlay loadingOverlay(app);
    (void)co_await app.Get<Api>().WithErrorToast(
        app.Get<Account>().Execute<DeleteImageRequest>(std::move(name)), noNetworkText);
}
