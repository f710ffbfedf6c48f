#pragma once
#include "game/ui/view/UiKit.h"

struct StructUser;

// A player's photos, up to six.
class ProfileEarthImages : public Component {
public:
    // Without `user`, it shows the photos of the signed-in player, who can add and delete them.
    explicit ProfileEarthImages(Object& object, std::shared_ptr<StructUser> user = {},
                                int photoCount = 6);

    static constexpr float width = 43, height = 29.5f;  // layout units, for two rows of photos

private:
    struct Cell {  // a photo with the button to add or delete it
        Rect* cellRect;
        Image* image;
        Image* button;
    };

    void AddPhotoCell(int index);
    void SetTransform(int index);  // shows the photo, or that its place is free
    std::string GetPhotoName(int index) const;

    void OnPhotoTapped(int index);
    void OnPhotoButtonTapped(int index);
    void View(int index);  // shows a photo in full size
    void AddPhoto();
    void ConfirmDeletePhoto(int index);
    Task<> DeletePhoto(std::string name);

    UiKit& ui;
    const bool isMe;
    const std::shared_ptr<StructUser> user;
    std::vector<Cell> cells;
};
