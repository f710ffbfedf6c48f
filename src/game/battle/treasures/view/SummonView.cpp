#include "game/battle/treasures/view/SummonView.h"

#include "engine/screen/sound/Audio.h"
#include "game/battle/run/BattleData.h"

// Maps have their own light: on snow some effects are darker.
static std::string EffectOf(const Summon& summon) {
    static constexpr int snow = 2;
    const int map = summon.app.Get<BattleData>().info.map;
    const std::string &name = summon.object.name, onSnow = map == snow ? name + "Dark" : name;
    const std::string own = name + std::to_string(map);
    const auto& effects = summon.app.Get<Effects>();
    return effects.Find(own) ? own : effects.Find(onSnow) ? onSnow : name;
}

SummonView::SummonView(Object& object)
    : Component(object), summon(*object.Find<Summon>()), effect(EffectOf(summon)) {
    summon.sounds.Listen(*this, [this](const std::string& name) {
        app.Get<Audio>().PlayShort(name, AssetGroups::UIType::BATTLE);
    });
    summon.bursts.Listen(*this, [this] { Play(); });
}

void SummonView::Start() {
    if (!running) Play();
}

void SummonView::Play() {
    running = PlayEffect(object, effect, {}, 0, summon.size);
    if (running && summon.reach > 0) running->moment.reach = summon.reach;
}

void SummonView::LateUpdate() {
    if (!running) return;
    running->moment.scale = summon.size;
    if (summon.IsOver()) running->Stop();
}
