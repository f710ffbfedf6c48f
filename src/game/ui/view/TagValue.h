#pragma once
#include "game/ui/view/UiKit.h"

class TagValue : public Component {  // a small round tag that praises an offer
public:
    explicit TagValue(Object& object);  // a tag with a text such as "great value"

    void Show(const std::string& content, float x, float y);  // layout units within the parent
    void Hide() { rect.SetVisible(false); }

private:
    Rect& rect;
    Label* text;
};
