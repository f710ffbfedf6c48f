#pragma once
#include <filesystem>

#include "engine/core/App.h"

struct Bitmap;

// Where the player's own pictures lie. A phone has a screen of its own to choose one from.
class PhotoPicker {
public:
    virtual ~PhotoPicker() = default;
    virtual void Pick(std::function<void(const std::filesystem::path& chosen)> then) = 0;
};

// On machines without such a screen: the pictures of a folder, the newest first.
class FolderPhotoPicker : public PhotoPicker {
public:
    FolderPhotoPicker(App& app, std::filesystem::path folder);  // empty: the user's own
    void Pick(std::function<void(const std::filesystem::path& chosen)> then) override;

private:
    App& app;
    const std::filesystem::path folder;
};

// Lets the player choose a picture, for as long as its owner is there.
void PickPicture(App& app, const WeakRefTarget& owner, std::function<void(Bitmap picture)> then);
