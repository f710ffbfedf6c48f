#include "game/kit/view/PlaySFX.h"

#include "engine/screen/sound/Audio.h"

void PlaySFX(App& app, std::string_view name) {
    if (auto* audio = app.Find<Audio>())
        audio->PlayShortNoDelay(name, false, AssetGroups::UIType::ALL);
}
