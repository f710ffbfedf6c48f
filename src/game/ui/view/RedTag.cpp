#include "game/ui/view/RedTag.h"

#include "game/ui/view/TextOutline.h"

Label& AddRedTag(Rect& rect) {
    const auto& ui = rect.app.Get<UiKit>();
    rect.acceptsTouches = false;
    rect.Add<Image>("", UiKit::red).cornerRadius = ui.Dp(1.25f);
    return AddOutline(rect.Add<Label>("", ui.Font(13, UiKit::white, Align::Centre, true)),
                      UiKit::red);
}
