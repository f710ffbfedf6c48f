#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Image.h"
#include "game/battle/fighters/view/BodyEffects.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/data/BuffNames.h"

class Character;
struct BuffState;

// Shows the buffs of a fighter: a colour on its body, flames or poison, and an icon for each buff
// beside or below its health bar.
class BuffView final : public Component {
public:
    // The object must already have its BodyEffects and HealthView.
    explicit BuffView(Object& object);
    void Start() override;

private:
    void Refresh();
    void AddBuffIcon(const BuffState& buff, glm::vec2 position);

    Character& character;
    HealthView& health;
    WeakRef<Rect> buffIconList;
    std::map<BuffNameType, WeakRef<RunningEffect>> buffEffects;
    bool isPetrified = false;
};
