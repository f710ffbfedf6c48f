#pragma once
#include <filesystem>

#include "engine/core/App.h"

struct Bitmap;

// Lets the player choose one of the images on their device. Phones have a system screen for this.
class PhotoPicker {
public:
    virtual ~PhotoPicker() = default;
    virtual void PickImage(std::function<void(const std::filesystem::path& chosen)> onPicked) = 0;
};

// Shows the newest images in a folder. For devices without a system screen for choosing photos.
class FolderPhotoPicker : public PhotoPicker {
public:
    FolderPhotoPicker(App& app, std::filesystem::path folder);  // empty: the user's Pictures folder
    void PickImage(std::function<void(const std::filesystem::path& chosen)> onPicked) override;

private:
    App& app;
    const std::filesystem::path folder;
};

// Lets the player choose an image, and passes it to `onPicked`, unless `owner` was destroyed by
// then.
void PickPicture(App& app, const WeakRefTarget& owner,
                 std::function<void(Bitmap picture)> onPicked);
