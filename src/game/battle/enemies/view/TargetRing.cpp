#include "game/battle/enemies/view/TargetRing.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Player.h"

static constexpr float height = 0.05f;
static constexpr glm::vec4 colour(0.75f, 0.85f, 0.9f, 0.9f);

void TargetRing::AddToFrame(VisibleObjects& frame) {
    const auto* target = me.session.Find<Character>(me.targetNetId);
    if (me.IsDead() || !target) return;
    const glm::vec3 position = target->transform.WorldPosition() + glm::vec3(0, height, 0);
    frame.particles.push_back({position, target->GetBodyRadius(), 0, 1, colour,
                               static_cast<float>(FindParticlePicture("ring")), 1});
}
