#include "game/ui/view/TagValue.h"

#include "game/ui/view/TextOutline.h"

TagValue::TagValue(Object& object)
    : Component(object), rect(GetOrAddRect(object).Place(5, 5, 0, 0)) {
    rect.acceptsTouches = false;
    rect.Add<Image>("", UiKit::redLight).cornerRadius = rect.size.x / 2;
    text = &rect.Add<Label>("", app.Get<UiKit>().Font(10, UiKit::white, Align::Centre, true));
    AddOutline(*text, UiKit::redLight);
}

void TagValue::Show(const std::string& content, float x, float y) {
    rect.Place(5, 5, x, y).SetVisible(true);
    text->text = content;
}
