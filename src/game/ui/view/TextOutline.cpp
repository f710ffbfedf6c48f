#include "game/ui/view/TextOutline.h"

#include "game/ui/view/UiKit.h"

void AddDarkOutline(Label& label, float width) {
    label.outlineWidth = label.app.Get<UiKit>().Dp(width);
    label.outlineColor = {0.2f, 0.18f, 0.3f, 1};
}

Label& AddWhiteOutline(Label& label) {
    label.outlineWidth = label.app.Get<UiKit>().Dp(0.25f);
    label.outlineColor = UiKit::white;
    return label;
}

Label& AddOutline(Label& label, Color background) {
    label.outlineWidth = label.app.Get<UiKit>().Dp(UiButton::outlineWidth);
    label.outlineColor = Darken(background);
    return label;
}

Color Darken(Color color) { return color * color * Color(0.55f, 0.55f, 0.55f, 1); }
