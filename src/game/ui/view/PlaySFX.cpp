#include "game/ui/view/PlaySFX.h"

#include "engine/sound/Audio.h"

void PlaySFX(App& app, std::string_view name) {
    if (auto* audio = app.Find<Audio>())
        audio->PlayShortNoDelay(name, false, AssetGroups::UIType::ALL);
}
