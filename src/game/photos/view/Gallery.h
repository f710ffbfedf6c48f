#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/UiKit.h"

// Photos on the whole screen, a page each. The gallery grows out of the thumbnail that was tapped
// and goes back into it. Fingers turn the pages, zoom, and close it by a tap or by pulling the
// photo down.
class Gallery : public Component {
public:
    struct Photo {
        std::string name;
        Box thumbnail;  // on the screen
    };
    Gallery(Object& object, std::vector<Photo> photos, int current);
    void OnDestroy() override;

private:
    enum class PanMode { Undecided, Paging, Moving, Quitting };
    struct Page {
        Rect* image;
        bool isLargeAskedFor = false;
        std::string largeName;  // its picture's name, once it is there
    };
    struct View {  // of the current photo
        glm::vec2 middle{0};
        float scale = 1;
    };

    void AddPages();
    void AddGestures();
    void UpdatePages();
    void AnimateOpen();
    void DestroyGallery();

    Task<> LoadLargeImages();
    Task<> LoadLargeImage(int number);

    void Pan();
    void EndPan();
    View Zoomed(float times, glm::vec2 around) const;
    void GlideTo(View next);  // or to the nearest that is within the limits
    void ScrollAndSelect(int number);
    float Overscroll() const;  // of a zoomed photo: below 0 toward the next page

    UiKit& ui;
    Rect& rect;
    Image& background;
    const std::vector<Photo> photos;
    std::vector<Page> pages;
    int current;
    const float width, pitch;

    float offset = 0;  // by how much the pages are turned, in pixels
    View view;
    PanMode mode = PanMode::Undecided;
    glm::vec2 distance{0};
    double panStart = 0;
    bool isClosing = false;

    TouchLayer layer{app};
    PanGesture pan{2, 1};
    PinchGesture pinch;
    TapGesture tap, doubleTap;
    Loop::TweenId pageTween = 0, viewTween = 0, closeTimer = 0;
};
