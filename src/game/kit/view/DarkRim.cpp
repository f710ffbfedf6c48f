#include "game/kit/view/DarkRim.h"

#include "game/kit/view/UiKit.h"

void AddDarkRim(Label& label, float width) {
    label.outline = label.app.Get<UiKit>().Dp(width);
    label.outlineColor = {0.2f, 0.18f, 0.3f, 1};
}

Label& AddRim(Label& label, Color face) {
    label.outline = label.app.Get<UiKit>().Dp(UiButton::rim);
    label.outlineColor = DeepOf(face);
    return label;
}

Color DeepOf(Color face) { return face * face * Color(0.55f, 0.55f, 0.55f, 1); }
