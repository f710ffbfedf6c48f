#include "game/ui/view/TouchArea.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"

void ExpandHitArea(Rect& button, glm::vec2 pivot) {
    constexpr float least = 4.9f;  // layout units; 7 mm on a phone
    Rect& reach = button.AddChild("reach");
    reach.anchor = reach.pivot = pivot;
    reach.size = glm::max(button.size, glm::vec2(least * button.app.Get<Canvas>().unit));
    reach.Add<Image>("", Color(0));
}
