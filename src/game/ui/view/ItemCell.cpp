#include "game/ui/view/ItemCell.h"

#include "game/data/Quality.h"
#include "game/ui/view/TextOutline.h"

namespace {

// The elements of a cell. They are reused when the cell shows another item.
class ItemCell : public Component {
public:
    explicit ItemCell(Object& object);

    Rect& rect;
    Image &frame, &picture, &tag;
    Label& tagText;
};

ItemCell::ItemCell(Object& object)
    : Component(object),
      rect(GetOrAddRect(object)),
      frame(rect.Add<Image>()),
      picture(rect.AddChild("image").Add<Image>()),
      tag(rect.AddChild("tag").Add<Image>()),
      tagText(tag.rect.Add<Label>()) {
    const float margin = rect.size.x / 14;
    const glm::vec2 size = rect.size - 2 * margin;
    picture.rect.setTransform(size.x, size.y, margin, margin);
    tag.rect.acceptsTouches = false;
    tagText.style = app.Get<UiKit>().Font(10, UiKit::white, Align::Centre, true);
}

ItemCell& GetOrAddItemCell(Rect& cell) {
    auto* parts = cell.object.Find<ItemCell>();
    return parts ? *parts : cell.Add<ItemCell>();
}

}  // namespace

Image& ShowItemCell(Rect& cell, const std::string& picture, int quality, const std::string& tag) {
    const auto& ui = cell.app.Get<UiKit>();
    ItemCell& parts = GetOrAddItemCell(cell);
    parts.frame.color = UiKit::white;
    UiKit::QualityImage(parts.frame, quality);
    parts.frame.ninePatchCornerSize.reset();
    // The frames of legendary items have round corners. They must be smaller in small cells, which
    // would otherwise look like coins.
    if (quality == Quality::Legendary) parts.frame.ninePatchCornerSize = cell.size.x * 2 / 7;
    parts.picture.picture = picture;
    parts.picture.rect.SetVisible(true);

    Rect& corner = parts.tag.rect;
    corner.SetVisible(!tag.empty());
    parts.tagText.text = tag;
    parts.tag.color = UiKit::GetColorQuality(quality);
    AddOutline(parts.tagText, parts.tag.color);
    corner.setTransform(parts.tagText.GetTextSize().x + ui.Dp(1), ui.Dp(1.7f), 0, true, 0, false);
    parts.tag.cornerRadius = corner.size.y / 3;
    return parts.picture;
}

void ShowEmptyCell(Rect& cell) {
    ItemCell& parts = GetOrAddItemCell(cell);
    parts.frame.color = UiKit::white;
    parts.frame.picture = "cornerLine";
    parts.frame.ninePatchCornerSize.reset();
    parts.picture.rect.SetVisible(false);
    parts.tag.rect.SetVisible(false);
}
