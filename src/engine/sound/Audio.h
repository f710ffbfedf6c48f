#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/core/AssetGroups.h"
#include "engine/sound/AudioMixer.h"

class Object;

// Plays sound effects by name. `type` selects the asset group that contains the effect; if there is
// no such effect, nothing is played. `volumeDown` halves the volume.
class Audio {
public:
    using UIType = AssetGroups::UIType;

    Audio(AudioMixer& mixer, const AssetGroups& assets);

    // These functions play an effect once, in addition to all other sounds. `Short` and `Medium` in
    // their names stand for the length of the effect, and `NoDelay` for effects that must start
    // without delay. Currently these words make no difference. PlayShort can skip the first
    // `startSeconds` of the effect.
    void PlayShort(std::string_view name, UIType type, double startSeconds = 0) {
        Play(name, false, type, startSeconds);
    }
    void PlayShortDown(std::string_view name, UIType type) {  // at half volume
        Play(name, true, type);
    }
    void PlayShortNoDelay(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }
    void PlayMedium(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }
    void PlayMediumNoDelay(std::string_view name, bool volumeDown, UIType type) {
        Play(name, volumeDown, type);
    }

    // Decodes an effect in advance, so that it starts without delay when it is played for the first
    // time.
    void PreloadSound(std::string_view name, UIType type) { Load(name, type); }

    // These functions play an effect of medium length from the object's own sound source, which is
    // destroyed together with the object. PlayMediumLoop repeats the effect, and stops all others
    // of this source.
    void PlayMedium(Object& go, std::string_view name, bool volumeDown, UIType type);
    void PlayMediumLoop(Object& go, std::string_view name, bool volumeDown, UIType type);
    // Fades out the object's sound source within half a second, unless it starts another effect
    // meanwhile.
    void Hide(Object& go);

    // While the app is paused, no effects are played, except those that objects play from their own
    // sources. Other effects that were playing do not continue afterwards.
    void Pause(bool pausing);

    bool sfxOn = true;  // the player's setting; when turned off, effects that are playing continue

private:
    void Play(std::string_view name, bool volumeDown, UIType type, double startSeconds = 0);
    SoundClip Load(std::string_view name, UIType type);

    AudioMixer& mixer;
    const AssetGroups& assets;
    std::unordered_map<std::string, SoundClip> clips;  // decoded sound effects by name
    std::shared_ptr<SoundSource> sfx;
    std::shared_ptr<SoundSource> sfxDown;  // for effects at half volume
    bool isPaused = false;
};
