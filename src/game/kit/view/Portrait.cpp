#include "game/kit/view/Portrait.h"

Portrait::Portrait(Object& object)
    : Component(object),
      stage(object.AddChild("stage").Add<PortraitStage>(glm::ivec2(RectOf(object).size))) {
    Rect& rect = RectOf(object);
    rect.Add<Image>().texture = stage.Texture();
    rect.drags = DragWay::Horizontal;
    rect.onDrag = [this, &rect](const TouchEvent& touch) {
        stage.Turn(-360 * touch.moved.x / rect.size.x);
    };
}

void Portrait::Show(const StructUser& user) {
    stage.player.hasDressed = false;
    stage.player.Show(user);
}
