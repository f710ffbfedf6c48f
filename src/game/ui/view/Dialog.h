#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/ui/view/UiKit.h"

// A card over the dimmed screen. The player closes it by a tap outside of it, by its close button
// or by the back key, unless the dialog forbids that. Derived classes call Open in Start and fill
// `holder`:
//
//     void RulesDialog::Start() {
//         Open(28);
//         AddTitle("规则", 4);
//         AddButton("好", 20).onClick = [this] { Dismiss(); };
//     }
class Dialog : public Component {
public:
    explicit Dialog(Object& object);
    void OnDestroy() override;

    // false: a tap outside of the dialog and, by default, the back key do not close it either
    bool showCloseButton = true;
    // false: during the first 0.6 seconds, Dismiss does nothing, so that a tap outside of the
    // dialog does not close it
    bool isAbleToDestroyInAnimShowing = true;
    // true: stays open when the game closes all other dialogs
    bool staysOpenOnCloseAll = false;
    // called when the dialog closes in any way, also together with its scene
    std::function<void()> OnAlertDismiss;

    void Dismiss();  // closes the dialog, unless isAbleToDestroyInAnimShowing still forbids it
    void Close();    // closes the dialog in any case

protected:
    // When the back key closes the dialog.
    enum class BackKeyHandling { WhenTopmost, Always, Never };

    // Opens a card of this height, in layout units, in the middle of the screen.
    void Open(float height, BackKeyHandling back = BackKeyHandling::WhenTopmost);
    // SetHeight and Appear together do the same as Open, for dialogs whose height is calculated
    // later or changes.
    void SetHeight(float height);
    void SetCardLeft(float pixels);
    void Appear(BackKeyHandling back = BackKeyHandling::WhenTopmost);

    // `top` is the distance from the top of the card, in layout units.
    Label& AddTitle(const std::string& text, float top);
    Rect& AddButton(const std::string& text, float top);

    virtual void AlertBackgroundClick();  // also called for a tap on the close button
    virtual void OnBackPressed();

    UiKit& ui;
    Rect& rect;
    Rect& holder;  // the visible card with its texts and buttons
    Image& card;   // background of `holder`
    Rect& close;   // the close button; drawn over the content of the card
    bool opensWithoutSound = false;

private:
    TouchLayer layer{app};
    bool willDestroyInAnimShow = false;  // whether Dismiss closes the dialog now
};
