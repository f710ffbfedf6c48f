#pragma once
#include "game/ui/view/UiKit.h"

// Stands in the place of what is asked for again and again until it comes. It shows that it is on
// its way; after ten seconds it gives up, with a button for more patience.
class LoadingPlaceholder : public Component {
public:
    explicit LoadingPlaceholder(Object& object);

private:
    void Begin();

    Rect& place;
};
