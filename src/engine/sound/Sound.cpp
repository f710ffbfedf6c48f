#include "engine/sound/Sound.h"

#include "engine/core/Storage.h"
#include "engine/screen/Window.h"
#include "engine/sound/Audio.h"
#include "engine/sound/AudioOutput.h"
#include "engine/sound/Music.h"

void ProvideSoundServices(App& app) {
    auto& assets = app.Get<AssetGroups>();
    const auto& storage = app.Get<Storage>();
    AudioMixer& mixer = app.Provide<AudioMixer>();

    Audio& audio = app.Provide<Audio>(mixer, assets);
    audio.sfxOn = storage.GetInt("sfx", 1) == 1;
    if (auto* window = app.Find<Window>())
        window->isPaused.Watch(app, [&](bool isPaused) { audio.Pause(isPaused); });

    Object& soundObject = app.root.AddChild("sound");
    Music& music = app.ProvideIn<Music>(soundObject, mixer, assets);
    music.musicOn = storage.GetInt("music", 1) == 1;
    music.Mute(!music.musicOn);
    soundObject.Add<AudioOutput>(mixer);
}
