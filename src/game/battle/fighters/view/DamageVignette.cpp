#include "game/battle/fighters/view/DamageVignette.h"

#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"

static constexpr float fadeSeconds = 0.45f;

DamageVignette::DamageVignette(Object& object, Character& localPlayer)
    : Component(object), localPlayer(localPlayer), rect(GetOrAddRect(object)) {
    rect.Add<Image>("hurtEdge");
    rect.acceptsTouches = false;
    rect.alpha = 0;
    localPlayer.hpState.changed.Listen(*this, [this, &localPlayer](const HPNetworkData& before,
                                                                   const HPNetworkData& now) {
        const auto maxHealth = static_cast<float>(std::max(localPlayer.attribute.final.HPMax, 1));
        const auto health = static_cast<float>(now.hp);
        if (now.hp < before.hp)
            ShowDamage((static_cast<float>(before.hp) - health) / maxHealth, health / maxHealth);
    });
}

void DamageVignette::ShowDamage(float lostFraction, float remainingFraction) {
    constexpr float heavyLoss = 0.3f, lowHealth = 0.2f;
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    vignetteStrength =
        remainingFraction <= lowHealth ? 1 : std::clamp(lostFraction / heavyLoss, rect.alpha, 1.0f);
    damagedAt = app.loop.clock.time;
}

void DamageVignette::Update() {
    if (!localPlayer) return object.Destroy();
    const float progress = static_cast<float>(app.loop.clock.time - damagedAt) / fadeSeconds;
    rect.alpha = vignetteStrength * std::max(0.0f, 1 - progress * progress);
}
