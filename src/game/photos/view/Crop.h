#pragma once
#include "engine/screen/canvas/Pictures.h"
#include "game/photos/CropFrame.h"
#include "game/ui/view/Screen.h"

// Screen on which the player crops an image to a square photo, by moving and zooming it behind a
// frame. The photo is uploaded and added to the player's profile.
class Crop : public Screen {
public:
    Crop(Object& object, Bitmap original);  // screen to cut out a part of a photo
    void Start() override;
    void OnDestroy() override;

    // Set this for photos that do not belong to the profile, such as that of a guild. The photo is
    // then only uploaded to the storage.
    std::function<void(const std::string& name)> onCosUploadedSuccess;  // gets the photo's name

private:
    void DarkenAroundCropFrame(glm::vec2 corner);
    void AddGestures();
    void UpdateCropImage();
    // moves the image to `target` with an animation, but keeps the frame covered
    void AnimateCropTo(CropFrame target);
    glm::vec2 ToCropFramePosition(glm::vec2 screenPosition) const;

    Task<> Upload();  // uploads the cropped photo
    void OnPhotoUploadFailed();
    std::string EncodeCroppedImage() const;  // returns the chosen part as a JPEG file

    const Bitmap sourceImage;
    CropFrame frame;
    Rect* border = nullptr;
    Rect* image = nullptr;  // the photo that the player crops
    PanGesture dragGesture;
    PinchGesture pinch;
    TapGesture doubleTap;
    Loop::TweenId cropMoveTween = 0;
    bool isUploading = false;
};
