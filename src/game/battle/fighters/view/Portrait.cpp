#include "game/battle/fighters/view/Portrait.h"

#include "game/kit/view/UiKit.h"

Portrait::Portrait(Object& object)
    : Component(object),
      stage(object.AddChild("stage").Add<PortraitStage>(glm::ivec2(RectOf(object).size))) {
    Rect& rect = RectOf(object);
    rect.Add<Image>().texture = stage.Texture();
    TurnBy(rect);
}

// Nothing is drawn that has been scrolled out of sight.
void Portrait::LateUpdate() {
    const Rect& rect = RectOf(object);
    Box seen = rect.OnScreen();
    for (const Rect* outer = rect.outer; outer; outer = outer->outer)
        if (outer->clips) seen = seen.Common(outer->OnScreen());
    stage.object.SetActive(!seen.Empty());
}

// Once around over the width of the screen.
void Portrait::TurnBy(Rect& area) {
    area.drags = DragWay::Horizontal;
    area.onDrag = [this](const TouchEvent& touch) {
        stage.Turn(-360 * touch.moved.x / app.Get<UiKit>().screenWidth);
    };
}

void Portrait::Show(const StructUser& user) {
    stage.player.hasDressed = false;
    stage.player.Show(user);
}
