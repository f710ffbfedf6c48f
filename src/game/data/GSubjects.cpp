#include "game/data/GSubjects.h"

#include <algorithm>

void KeyboardHeight::Set(float newHeight) {
    hasManualHeight = newHeight > 0;
    SetValue(newHeight);
}

void KeyboardHeight::SetValue(float newHeight) { coveredHeight.Set(std::max(newHeight, 0.0f)); }

void KeyboardHeight::OnNativeKeyboardChanged(bool isShown, float pixels, float bottomInset) {
    if (isShown) {
        hasManualHeight = false;
        SetValue(pixels - bottomInset);
    } else if (!hasManualHeight) {
        SetValue(0);
    }
}

void GSubjects::ResetWhenLeaveMainScene() {
    relation.Reset();
    keyboardHeight.Reset();
}
