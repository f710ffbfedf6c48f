#include "game/battle/treasures/view/HannyasView.h"

#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Hannyas.h"

static constexpr glm::vec4 violet(0.635f, 0.467f, 1, 0.75f);
// In each frame, the masks grow by this fraction of the difference to their full size.
static constexpr float growth = 0.1f;

HannyasView::HannyasView(Object& object, Character& owner)
    : Component(object), owner(owner), hannyaMasks(*owner.object.Find<Hannyas>()) {
    hannyaMasks.foeBitten.Listen(
        *this, [this] { app.Get<Audio>().PlayShort("dark17", AssetGroups::UIType::BATTLE); });
    app.Get<Audio>().PlayShort("wind4", AssetGroups::UIType::BATTLE);
}

void HannyasView::LateUpdate() {
    if (!owner) return object.Destroy();
    while (masks.size() < hannyaMasks.GetMaskCount()) {
        Object& mask = object.AddChild("Hannya");
        mask.Add<Transform>();
        const char* model = owner->IsPlayer() ? "DemonMask" : "DemonMaskFoe";
        masks.push_back(&mask.Add<ModelRenderer>(app.Get<Models>().Get(Models::Effect, model)));
    }
    size += growth * ((owner->IsDead() ? 0 : hannyaMasks.GetMaskSize()) - size);
    for (std::size_t i = 0; i < masks.size(); ++i) {
        auto& transform = *masks[i]->object.Find<Transform>();
        transform.position = hannyaMasks.GetMaskPosition(i);
        transform.SetYaw(hannyaMasks.GetMaskYaw(i));
        transform.scale = glm::vec3(size);
        masks[i]->flashColour = hannyaMasks.IsMaskOnCooldown(i) ? violet : glm::vec4(0);
    }
}
