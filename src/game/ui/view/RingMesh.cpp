#include "game/ui/view/RingMesh.h"

#include "engine/screen/canvas/Painter.h"
#include "engine/screen/canvas/Shapes.h"
#include "game/ui/view/UiKit.h"

RingMesh::RingMesh(Object& object, float radiusOut, float width, Color color)
    : Graphic(object), radiusOut(radiusOut), width(width), color(color) {
    acceptsTouches = false;
}

void RingMesh::Draw(Painter& painter, float alpha) {
    const glm::vec2 middle = rect.GetLocalBox().Middle();
    const float radiusIn = std::max(radiusOut - width, 0.01f);
    painter.DrawRing(MakeCircle(middle, radiusIn), MakeCircle(middle, radiusOut),
                     color * Color(1, 1, 1, alpha));
}

RingMesh& AddTouchCircle(Object& object) {
    const float unit = object.app.Get<UiKit>().unit * 9;
    return object.Add<RingMesh>(unit * 0.3f, unit * 0.1143f);
}
