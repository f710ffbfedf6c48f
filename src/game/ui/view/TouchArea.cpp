#include "game/ui/view/TouchArea.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"

void ExpandHitArea(Rect& button, glm::vec2 pivot) {
    constexpr float minSize = 4.9f;  // layout units; 7 mm on a phone
    Rect& touchArea = button.AddChild("reach");
    touchArea.anchor = touchArea.pivot = pivot;
    touchArea.size = glm::max(button.size, glm::vec2(minSize * button.app.Get<Canvas>().unit));
    touchArea.Add<Image>("", Color(0));
}
