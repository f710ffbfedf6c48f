#pragma once
#include "game/ui/view/UiKit.h"

// Shown in place of content that is requested repeatedly until it arrives. It shows a spinner.
// After ten seconds, a retry button replaces the spinner; a tap on it shows the spinner again.
class LoadingPlaceholder : public Component {
public:
    explicit LoadingPlaceholder(Object& object);

private:
    void ShowSpinner();

    Rect& rect;
};
