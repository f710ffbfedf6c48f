#include <random>

#include "bench/BenchmarkReport.h"
#include "bench/Benchmarks.h"
#include "engine/core/ResourceFolder.h"
#include "engine/sound/Audio.h"
#include "engine/sound/Music.h"

namespace {

// How often some sounds are played in a crowded fight.
struct SoundRepetitionRate {
    double playsPerSecond;
    bool volumeDown;
    std::vector<const char*> soundNames;
};
const SoundRepetitionRate soundFrequencies[] = {
    {4, false, {"sword1", "sword2", "sword3", "sword4", "sword5"}},
    {0.7, false, {"Impact", "staffImpact", "hurt"}},
    {5, false, {"fire1", "fire7", "dark13", "wind2", "ice4", "normal1", "light2", "pig"}},
    {0.5, false, {"fire16", "light1", "water7", "dark9"}},
    {8, true, {"step1_1", "step1_2", "step1_3", "step1_4", "step1_5"}},
    {1, false, {"coin"}},
};

}  // namespace

void BenchSound(BenchmarkReport& report) {
    App app;
    AssetGroups assets(ResourceFolder() / "AssetBundles", false, app.log);
    assets.InitDependence();
    assets.LoadABFromBattleScene(1);
    AudioMixer mixer;
    Audio audio(mixer, assets);
    Music& music = app.root.AddChild("music").Add<Music>(mixer, assets);
    music.Play(Music::Track::SCENE1);

    std::minstd_rand random;
    std::vector<float> stereo(2 * sampleRate / 60);
    const auto playFrame = [&] {
        for (const SoundRepetitionRate& sounds : soundFrequencies)
            if (random() % 10000 < sounds.playsPerSecond / 60 * 10000)
                audio.PlayShortNoDelay(sounds.soundNames[random() % sounds.soundNames.size()],
                                       sounds.volumeDown, AssetGroups::UIType::BATTLE);
        app.RunFrame();
    };
    const double seconds = 10, duration = MeasureBestTime([&] {
                                   for (int frame = 0; frame < seconds * 60; ++frame) {
                                       playFrame();
                                       mixer.Mix(stereo);
                                   }
                               });
    report.ExpectAtMost("sound of a crowded fight, share of a CPU core", duration / 10 / seconds, 1,
                        "%");
}
