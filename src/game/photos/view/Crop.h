#pragma once
#include "engine/screen/canvas/Pictures.h"
#include "game/photos/CropFrame.h"
#include "game/ui/view/Screen.h"

// Screen on which the player crops an image to a square photo, by moving and zooming it behind a
// frame. The photo is uploaded and added to the player's profile.
class Crop : public Screen {
public:
    Crop(Object& object, Bitmap original);
    void Start() override;
    void OnDestroy() override;

    // If this is set, the photo is only uploaded to the storage, and this function is called with
    // its name. For photos that do not belong to the profile, such as that of a guild.
    std::function<void(const std::string& name)> onCosUploadedSuccess;

private:
    void DarkenAroundCropFrame(glm::vec2 corner);
    void AddGestures();
    void UpdateCropImage();
    // moves the image with an animation: to `target`, or as near as it still covers the frame
    void AnimateCropTo(CropFrame target);
    glm::vec2 ToCropFramePosition(glm::vec2 screenPosition) const;

    Task<> Upload();
    void OnPhotoUploadFailed();
    std::string EncodeCroppedImage() const;

    const Bitmap sourceImage;
    CropFrame frame;
    Rect* border = nullptr;
    Rect* image = nullptr;
    PanGesture dragGesture;
    PinchGesture pinch;
    TapGesture doubleTap;
    Loop::TweenId cropMoveTween = 0;
    bool isUploading = false;
};
