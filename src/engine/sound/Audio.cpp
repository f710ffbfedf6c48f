#include "engine/sound/Audio.h"

#include <cmath>

#include "engine/core/App.h"
#include "engine/core/Easing.h"

namespace {

constexpr float volumeSFX = 0.8f;

float GetVolume(bool volumeDown) { return volumeDown ? volumeSFX / 2 : volumeSFX; }

class ObjectSoundSource : public Component {
public:
    ObjectSoundSource(Object& object, AudioMixer& mixer)
        : Component(object), soundSource(mixer.AddInput<SoundSource>()) {}

    // Ends the fading of the previous sound, which would also silence the next one.
    SoundSource& PrepareToPlay(bool volumeDown) {
        app.loop.Stop(fadeTween);
        soundSource->SetVolume(GetVolume(volumeDown));
        return *soundSource;
    }

    void FadeOut() {
        fadeTween = AnimateValue<float>(
            app.loop, *this, soundSource->GetRequestedVolume(), 0, 0.5,
            [this](float volume) { soundSource->SetVolume(volume); },
            [this] { soundSource->Stop(); });
    }

private:
    std::shared_ptr<SoundSource> soundSource;
    Loop::TweenId fadeTween = 0;
};

SoundSource& GetOrAddSoundSource(Object& go, AudioMixer& mixer, bool volumeDown) {
    auto* existing = go.Find<ObjectSoundSource>();
    return (existing ? *existing : go.Add<ObjectSoundSource>(mixer)).PrepareToPlay(volumeDown);
}

// Decodes a sound file. It can contain several recordings of the same length, one after the other:
// their number is in the comment field of the file.
SoundClip DecodeSoundEffect(ByteView bytes) {
    OggFile file(CopySoundBytes(bytes));
    const std::size_t recordingCount = std::max(1, std::atoi(file.GetOggComment().c_str()));
    std::vector<float> stereo(2 * file.GetAudioFrameCount());
    const std::size_t recordingLength = file.Read(stereo) / recordingCount;
    auto clip = std::make_shared<DecodedSoundEffect>();
    clip->recordings.resize(recordingCount, std::vector<std::int16_t>(recordingLength));
    for (std::size_t i = 0; i < recordingCount * recordingLength; ++i)
        clip->recordings[i / recordingLength][i % recordingLength] =
            std::int16_t(std::lround(std::clamp(stereo[2 * i], -1.0f, 1.0f) * 32767));
    return clip;
}

}  // namespace

Audio::Audio(AudioMixer& mixer, const AssetGroups& assets)
    : mixer(mixer),
      assets(assets),
      sfx(mixer.AddInput<SoundSource>()),
      sfxDown(mixer.AddInput<SoundSource>()) {
    sfx->SetVolume(GetVolume(false));
    sfxDown->SetVolume(GetVolume(true));
}

void Audio::Play(std::string_view name, bool volumeDown, UIType type, double startSeconds) {
    if (!sfxOn || isPaused) return;
    if (SoundClip clip = Load(name, type))
        (volumeDown ? sfxDown : sfx)->Play(std::move(clip), startSeconds);
}

void Audio::PlayMedium(Object& go, std::string_view name, bool volumeDown, UIType type) {
    if (!sfxOn) return;
    if (SoundClip clip = Load(name, type))
        GetOrAddSoundSource(go, mixer, volumeDown).Play(std::move(clip));
}

void Audio::PlayMediumLoop(Object& go, std::string_view name, bool volumeDown, UIType type) {
    if (!sfxOn) return;
    if (SoundClip clip = Load(name, type))
        GetOrAddSoundSource(go, mixer, volumeDown).Loop(std::move(clip));
}

void Audio::Hide(Object& go) {
    if (auto* existing = go.Find<ObjectSoundSource>()) existing->FadeOut();
}

void Audio::Pause(bool pausing) {
    isPaused = pausing;
    sfx->Stop();
    sfxDown->Stop();
}

SoundClip Audio::Load(std::string_view name, UIType type) {
    const std::string key(name);
    if (auto found = clips.find(key); found != clips.end()) return found->second;
    const AssetGroups::AssetBytes bytes = assets.LoadSFXPrefab(name, type);
    return bytes ? clips[key] = DecodeSoundEffect(*bytes) : nullptr;
}
