#pragma once
#include "game/ui/view/UiKit.h"

// A small round tag that praises an offer, such as "great value".
class TagValue : public Component {
public:
    explicit TagValue(Object& object);

    void Show(const std::string& content, float x, float y);  // layout units within the parent
    void Hide() { rect.SetVisible(false); }

private:
    Rect& rect;
    Label* text;
};
