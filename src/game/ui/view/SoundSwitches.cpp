#include "game/ui/view/SoundSwitches.h"

#include "engine/sound/Audio.h"
#include "engine/sound/Music.h"
#include "game/data/GPlayerPrefs.h"

void SetMusicEnabled(App& app, bool isOn) {
    auto& music = app.Get<Music>();
    app.Get<GPlayerPrefs>().musicOn.Set(isOn);
    music.Mute(!isOn);
    music.musicOn = isOn;
}

void SetSFXEnabled(App& app, bool isOn) {
    app.Get<GPlayerPrefs>().sfxOn.Set(isOn);
    app.Get<Audio>().sfxOn = isOn;
}
