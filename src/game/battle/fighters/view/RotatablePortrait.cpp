#include "game/battle/fighters/view/RotatablePortrait.h"

#include "game/battle/fighters/view/PlayerPortrait.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/ui/view/UiKit.h"

RotatablePortrait::RotatablePortrait(Object& object)
    : Component(object),
      stage(object.AddChild("stage").Add<PortraitStage>(glm::ivec2(GetOrAddRect(object).size))) {
    Rect& rect = GetOrAddRect(object);
    rect.Add<Image>().texture = stage.GetTexture();
    AddDragArea(rect);
}

// Does not draw the figure while it is scrolled out of view.
void RotatablePortrait::LateUpdate() {
    const Rect& rect = GetOrAddRect(object);
    Box visibleArea = rect.GetScreenBox();
    for (const Rect* ancestor = rect.parent; ancestor; ancestor = ancestor->parent)
        if (ancestor->clipsChildren)
            visibleArea = visibleArea.Intersection(ancestor->GetScreenBox());
    stage.object.SetActive(!visibleArea.IsEmpty());
}

// A swipe over the whole width of the screen turns the figure once around.
void RotatablePortrait::AddDragArea(Rect& area) {
    area.dragAxis = DragAxis::Horizontal;
    area.onDrag = [this](const TouchEvent& touch) {
        stage.Turn(-360 * touch.movement.x / app.Get<UiKit>().screenWidth);
    };
}

void RotatablePortrait::Show(const StructUser& user) {
    stage.player.hasDressed = false;
    stage.player.Show(user);
}
