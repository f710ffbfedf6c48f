#include "game/ui/view/ActionSheet.h"

#include "engine/core/Easing.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

static constexpr float rowHeight = 7, rowWidth = 43;  // layout units

void ActionSheet::Start() {
    static constexpr std::size_t maxActions = 4;
    if (actions.size() > maxActions) app.log.LogError("ActionSheet 最多支持 4 个按钮");
    if (actions.empty() || actions.size() > maxActions) return object.Destroy();

    PlaySFX(app, "alert");
    Rect& rect = GetOrAddRect(object);
    ui.DimScreenBehind(rect);
    const auto count = float(actions.size());
    const float inset = ui.getiPhoneXBottom(), gap = inset > 0 ? 0 : ui.Dp(2);
    const float cancelTop = ui.screenHeight - inset - gap - ui.Dp(rowHeight);
    const float left = ui.Dp(2) + ui.xPad(), u = ui.unit;

    Rect& rows = rect.AddChild("actions").setTransform(rowWidth * u, rowHeight * count * u, left,
                                                       cancelTop - (rowHeight * count + 1) * u);
    ui.Card(rows);
    for (int i = 0; i < int(actions.size()); ++i) {
        Rect& row = rows.AddChild("action" + std::to_string(i + 1))
                        .Place(rowWidth, rowHeight, 0, rowHeight * float(i));
        const bool isFirst = i == 0, isLast = i + 1 == int(actions.size());
        row.Add<Image>(isLast ? "corner" : isFirst ? "topCorner" : "");
        row.Add<Label>(actions[i].content, ui.Font(15, UiKit::black, Align::Centre)).shrinksToFit =
            true;
        row.onClick = [this, i](const TouchEvent& touch) {
            Close(IsSwipe(touch) ? ActionCancel : actions[i].onClick);
        };
        if (i > 0)
            row.AddChild("line")
                .setTransform(rowWidth * u, ui.lineHeight, 0, 0)
                .Add<Image>("", UiKit::gray);
    }

    Rect& cancel =
        rect.AddChild("cancel").setTransform(rowWidth * u, rowHeight * u, left, cancelTop);
    ui.Card(cancel);
    cancel.Add<Label>("取消", ui.Font(15, UiKit::black, Align::Centre));
    cancel.onClick = [this] { Close(ActionCancel); };
    SlideIn({&rows, &cancel});
    OnBackdropClick(rect, [this] { Close(ActionCancel); });
    layer.Open([this] { Close(ActionCancel); }, true);
}

void ActionSheet::SlideIn(std::initializer_list<Rect*> cards) {
    const float distance = (*cards.begin())->GetScreenBox().max.y;
    for (Rect* card : cards) {
        const float finalY = card->position.y;
        card->position.y -= distance;
        AnimateValue<float>(app.loop, *card, finalY - distance, finalY, 0.25,
                            [card](float y) { card->position.y = y; });
    }
}

void ActionSheet::Close(const std::function<void()>& then) {
    if (object.IsDestroyed()) return;
    PlaySFX(app, "confirm");
    layer.Close();
    ui.UndimScreen(GetOrAddRect(object));
    object.Destroy();
    if (then) then();
}
