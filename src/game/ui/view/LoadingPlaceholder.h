#pragma once
#include "game/ui/view/UiKit.h"

// A spinner in place of content that is loading. After ten seconds, a retry button replaces the
// spinner; a tap on it only shows the spinner again.
class LoadingPlaceholder : public Component {
public:
    explicit LoadingPlaceholder(Object& object);

private:
    void ShowSpinner();

    Rect& rect;
};
