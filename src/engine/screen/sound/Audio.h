#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/core/AssetGroups.h"
#include "engine/screen/sound/Mixer.h"

class Object;

// Plays sound effects by name. `type` tells which group of assets has the effect; what none has
// stays silent. `volumeDown` halves the volume.
class Audio {
public:
    using UIType = AssetGroups::UIType;

    Audio(Mixer& mixer, const AssetGroups& assets);

    // Once, over whatever sounds already. Callers tell short sounds from longer ones, and those
    // that may not wait; today all of them start at once.
    void PlayShort(std::string_view name, UIType type, double from = 0) {  // seconds into it
        Play(name, false, type, from);
    }
    void PlayShortDown(std::string_view name, UIType type) { Play(name, true, type); }
    void PlayShortNoDelay(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }
    void PlayMedium(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }
    void PlayMediumNoDelay(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }

    // Decodes a sound whose first time must not be late either.
    void Prepare(std::string_view name, UIType type) { Load(name, type); }

    // From a source of the object's own, which ends with it. The loop takes the place of all that
    // this source plays.
    void PlayMedium(Object& go, std::string_view name, bool volumeDown, UIType type);
    void PlayMediumLoop(Object& go, std::string_view name, bool volumeDown, UIType type);
    void Hide(
        Object& go);  // fades its source out in half a second, unless it plays again meanwhile

    // While the app is paused no effect plays, and what was playing is not taken up again.
    void Pause(bool pausing);

    bool sfxOn = true;  // the player's switch; what sounds already goes on

private:
    void Play(std::string_view name, bool volumeDown, UIType type, double from = 0);
    SoundClip Load(std::string_view name, UIType type);

    Mixer& mixer;
    const AssetGroups& assets;
    std::unordered_map<std::string, SoundClip> clips;  // decoded, about 12 MB if all were heard
    std::shared_ptr<SoundSource> sfx, sfxDown;
    bool isPaused = false;
};
