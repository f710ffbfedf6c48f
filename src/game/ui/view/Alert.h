#pragma once
#include "game/ui/view/Dialog.h"

// A dialog in the middle of the dimmed screen: a text and a button, optionally with a title and an
// image. Callers set the fields right after opening it, because Start creates the layout later.
//
//     auto& alert = Open<Alert>(app, "Alert");
//     alert.stringContent = "现在可以升级了！";
//     alert.stringButton = "打开新版本";
//     alert.OnClick = [this] { StartDownload(); };
class Alert : public Dialog {
public:
    explicit Alert(Object& object) : Dialog(object) { showCloseButton = false; }
    void Start() override;  // creates the layout; derived classes call this first

    std::string stringTitle, stringContent, stringButton;
    std::string stringImage;  // image above the title, in a frame that shows `quality`; optional
    int quality = 0;  // quality of the shown item, 1 to 4; colours the title and the image's frame
    int arg = 0;      // 0: centred text; 1, 2, 3: text aligned left, 27, 31 or 38 layout units wide
    bool dismissWhenClickAlert = true;  // false: its button does not close the alert

    std::function<void()> OnClick, OnClickBackground;

    void UpdateButtonText(std::string text);
    Box GetButtonXY() const { return button->GetScreenBox(); }

protected:
    void AlertClick();  // handles a tap on the alert's button
    void AlertBackgroundClick() override;
    glm::vec2 GetContentSize();

    Label* content = nullptr;
    Rect* button = nullptr;
    float buttonTop = 0;  // layout units from the top of the card

private:
    void AddLight();
    void AddAlertPicture();

    Label* textButton = nullptr;
};

// Shows a message that the player can close.
Alert& ShowAlert(App& app, std::string content, std::string title = "");
