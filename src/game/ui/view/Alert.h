#pragma once
#include "game/ui/view/Dialog.h"

// The dialog in the middle of a dimmed screen: a text, perhaps with a title and a picture, above
// one button. Whoever opens it sets its fields at once; it is laid out before it is first seen.
//
//     auto& alert = Open<Alert>(app, "Alert");
//     alert.stringContent = "现在可以升级了！";
//     alert.stringButton = "打开新版本";
//     alert.OnClick = [this] { StartDownload(); };
class Alert : public Dialog {
public:
    explicit Alert(Object& object) : Dialog(object) { showCloseButton = false; }
    void Start() override;  // lays it out; alerts that derive from it call this first

    std::string stringTitle, stringContent, stringButton;
    std::string stringImage;            // a picture, in a frame of that quality
    int quality = 0;                    // 1 to 4, also of the title
    int arg = 0;                        // 1 to 3: narrower contents, aligned left
    bool dismissWhenClickAlert = true;  // by its button

    std::function<void()> OnClick, OnClickBackground;

    void UpdateButtonText(std::string text);
    Box GetButtonXY() const { return button->ScreenBox(); }  // for guides that point at it

protected:
    void AlertClick();
    void AlertBackgroundClick() override;
    glm::vec2 GetContentSize();

    Label* content = nullptr;
    Rect* button = nullptr;
    float buttonTop = 0;  // units from the top of the card

private:
    void AddLight();
    void AddPicture();

    Label* textButton = nullptr;
};

// One that only tells something; its button and a tap beside it close it.
Alert& ShowAlert(App& app, std::string content, std::string title = "");
