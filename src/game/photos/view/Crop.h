#pragma once
#include "engine/screen/canvas/Pictures.h"
#include "game/photos/CropFrame.h"
#include "game/ui/view/Screen.h"

// Makes a square photo of a picture, which the player moves and zooms under a frame, and puts it
// among the photos of their profile.
class Crop : public Screen {
public:
    Crop(Object& object, Bitmap picture);
    void Start() override;
    void OnDestroy() override;

    // For others than the profile's: the photo's name in the storage, and no word to the game
    // server.
    std::function<void(const std::string& name)> onCosUploadedSuccess;

private:
    void AddCovers(glm::vec2 corner);
    void AddGestures();
    void UpdateImage();
    void GlideTo(CropFrame next);  // or to the nearest place where the picture may stay
    glm::vec2 FromMiddle(glm::vec2 screen) const;

    Task<> Upload();
    void Fail();
    std::string EncodeCropped() const;  // a JPEG file

    const Bitmap picture;
    CropFrame frame;
    Rect* border = nullptr;
    Rect* image = nullptr;
    PanGesture drag;
    PinchGesture pinch;
    TapGesture doubleTap;
    Loop::TweenId moveTween = 0;
    bool isUploading = false;
};
