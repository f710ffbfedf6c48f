#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/UiKit.h"

// The dialog in the middle of a dimmed screen: a text, perhaps with a title and a picture, above
// one button. Whoever opens it sets its fields at once; it is laid out before it is first seen.
//
//     auto& alert = Open<Alert>(app, "Alert");
//     alert.stringContent = "现在可以升级了！";
//     alert.stringButton = "打开新版本";
//     alert.OnClick = [this] { StartDownload(); };
class Alert : public Component {
public:
    explicit Alert(Object& object);
    void Start() override;  // lays it out; dialogs that derive from it replace this

    std::string stringTitle, stringContent, stringButton;
    std::string stringImage;                   // a picture, in a frame of that quality
    int quality = 0;                           // 1 to 4, also of the title
    int arg = 0;                               // 1 to 3: narrower contents, aligned left
    bool showCloseButton = false;              // also lets the background and the back key close it
    bool dismissWhenClickAlert = true;         // by its button
    bool isAbleToDestroyInAnimShowing = true;  // false: it cannot be closed before 0.6 s

    std::function<void()> OnClick, OnClickBackground;

    void Dismiss();
    void UpdateButtonText(std::string text);
    Box GetButtonXY() const { return button->OnScreen(); }  // for guides that point at it

protected:
    void Open();  // dims the screen and takes the topmost layer
    void AlertClick();
    void AlertBackgroundClick();
    glm::vec2 GetContentSize();

    UiKit& ui;
    Rect& rect;
    Rect& holder;
    Label* content = nullptr;
    Rect* button = nullptr;

private:
    void AddPicture();

    Label* textButton = nullptr;
    TouchLayer layer{app};
    bool willDestroyInAnimShow = false;
};
