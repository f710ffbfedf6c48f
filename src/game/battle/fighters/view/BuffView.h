#pragma once
#include "engine/screen/canvas/Image.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/Shine.h"
#include "game/data/BuffNames.h"

class Character;
struct BuffState;

// What is seen of whatever hinders a fighter: a light on its body, flames, and an icon for each of
// them beside its bar.
class BuffView final : public Component {
public:
    explicit BuffView(Object& object);  // which has its Shine and its HealthView already
    void Start() override;

private:
    void Refresh();
    void AddCell(const BuffState& buff, glm::vec2 place);

    Character& character;
    HealthView& health;
    WeakRef<Rect> tvc;
    std::map<BuffNameType, WeakRef<RunningEffect>> effects;
    bool isStone = false;
};
