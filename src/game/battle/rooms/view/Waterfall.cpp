#include "game/battle/rooms/view/Waterfall.h"

#include <algorithm>

#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

static constexpr float touchDistance = 1.4f;

Waterfall::Waterfall(Object& object)
    : Component(object), fighters(app.Get<Fighters>()), transform(*object.Find<Transform>()) {
    PlayEffect(object, "Waterfall", {});
}

void Waterfall::Update() {
    const bool wasTouched = isTouchedByPlayer;
    isTouchedByPlayer = std::ranges::any_of(fighters.listPlayer, [this](const Player* player) {
        return glm::distance(player->transform.WorldPosition(), transform.WorldPosition()) <
               touchDistance;
    });
    if (wasTouched || !isTouchedByPlayer) return;
    PlayEffect(object, "WaterfallBubbles", {});
    app.Get<Audio>().PlayShort("water7", AssetGroups::UIType::BATTLE);
}
