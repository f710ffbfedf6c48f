#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/UiKit.h"

// A card over the dimmed screen. A tap beside it, its close button and the back key close it,
// unless it forbids them. What derives from it calls Open in Start and fills `holder`:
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

    bool showCloseButton = true;               // false: only its own buttons close it
    bool isAbleToDestroyInAnimShowing = true;  // false: it cannot be closed before 0.6 s
    bool isPersistent = false;                 // it stays until the player has read it
    std::function<void()> OnAlertDismiss;      // however it ended

    void Dismiss();
    void Close();  // at once, whatever it allows

protected:
    enum class BackKey { Topmost, Always, Never };  // when the back key closes it

    // A card of that height, in units, in the middle of the screen.
    void Open(float height, BackKey back = BackKey::Topmost);
    // The same in two steps, for those that know their height later, or change it.
    void SetHeight(float height);
    void SetLeft(float pixels);
    void Appear(BackKey back = BackKey::Topmost);

    // Both count in units from the top left of the card.
    Label& AddTitle(const std::string& text, float top);
    Rect& AddButton(const std::string& text, float top, float left = 14,
                    ButtonType type = ButtonType::Blue);

    virtual void AlertBackgroundClick();
    virtual void OnBackPressed();  // the back key, while it is heard here

    UiKit& ui;
    Rect& rect;
    Rect& holder;
    Image& card;  // the face of the holder
    Rect& close;  // lies over all that the card holds
    bool isSilent = false;

private:
    TouchLayer layer{app};
    bool willDestroyInAnimShow = false;
};
