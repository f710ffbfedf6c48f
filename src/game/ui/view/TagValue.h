#pragma once
#include "game/ui/view/UiKit.h"

class TagValue : public Component {  // a small round tag that praises an offer: "great value"
public:
    explicit TagValue(Object& object);

    void Show(const std::string& content, float x, float y);  // layout units within the parent
    void Hide() { rect.SetVisible(false); }

private:
    Rect& rect;
    Label* text;
};
