#include "game/kit/view/ItemCell.h"

void ShowItemCell(Rect& cell, const std::string& picture, int quality, const std::string& tag) {
    const auto& ui = cell.app.Get<UiKit>();
    UiKit::QualityImage(cell.Add<Image>(), quality);
    const float margin = cell.size.x / 14;
    cell.AddChild("image")
        .setTransform(cell.size.x - 2 * margin, cell.size.y - 2 * margin, margin, margin)
        .Add<Image>(picture);
    if (tag.empty()) return;
    Rect& corner = cell.AddChild("tag");
    corner.takesTouch = false;
    auto& face = corner.Add<Image>("", UiKit::GetColorQuality(quality));
    auto& label = corner.Add<Label>(tag, ui.Font(10, UiKit::white, Align::Centre, true));
    corner.setTransform(label.Preferred().x + ui.Dp(1), ui.Dp(1.7f), 0, true, 0, false);
    face.radius = corner.size.y / 3;
}
