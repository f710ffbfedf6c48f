#include "engine/sound/Music.h"

#include <cmath>
#include <sstream>
#include <utility>

#include "engine/core/Easing.h"

// The file names of the tracks, in the order of Music::Track. The sixth map has the same music as
// the third.
static constexpr std::string_view trackFileNames[] = {
    "main", "scene0", "scene1", "scene2", "scene3", "scene4", "scene5", "scene3", "boss1"};

Music::Music(Object& object, Mixer& mixer, const AssetGroups& assets)
    : Component(object), assets(assets) {
    for (MusicChannel& channel : channels) channel.player = mixer.AddInput<TrackPlayer>();
}

void Music::Play(Track track) {
    const std::string_view name = trackFileNames[int(track)];
    if (name == nameMusicCurrent || isChanging) return;
    const auto type = track == Track::MAIN ? AssetGroups::UIType::ALL : AssetGroups::UIType::BATTLE;
    const AssetGroups::AssetBytes assetBytes = assets.LoadMusicPrefab(name, type);
    if (!assetBytes) return;

    SoundBytes file = CopySoundBytes(*assetBytes);
    if (!musicCurrent->player->IsPlaying()) return StartTrack(name, std::move(file));
    FadeOut(1, [this, name, file] { StartTrack(name, file); });
    isChanging = true;
}

void Music::StartTrack(std::string_view name, SoundBytes file) {
    isChanging = false;
    nameMusicCurrent = name;
    // The file's comment contains the start and end of the loop in seconds, as in "loop 34.753
    // 139.524". The word "rings" may follow: the end of the track then still sounds while the loop
    // starts.
    std::istringstream comment(OggFile(file).GetComment());
    std::string word, option;
    comment >> word >> loopTimeStart >> loopTimeEnd >> option;
    loopStartsAtFullVolume = option == "rings";

    app.loop.Stop(musicCurrent->fadeTween);
    musicCurrent->player->SetVolume(1);
    musicCurrent->player->Play(std::move(file));
}

void Music::Update() {
    if (isLooping || loopTimeStart == 0 || loopTimeEnd == 0) return;
    if (musicCurrent->player->Position() < loopTimeEnd) return;
    isLooping = true;
    MusicChannel& previousChannel = *musicCurrent;
    musicCurrent = &channels[musicCurrent == &channels[0]];
    musicCurrent->player->SetVolume(loopStartsAtFullVolume ? 1 : 0);
    // Both track players now play the same passage of the music at the same time, so the change
    // from one to the other cannot be heard.
    musicCurrent->player->PlayDelayedCopyOf(*previousChannel.player, loopTimeEnd - loopTimeStart);
    if (!loopStartsAtFullVolume) FadeVolumeTo(*musicCurrent, 1, 3);
    FadeVolumeTo(previousChannel, 0, 3, [this, &previousChannel] {
        previousChannel.player->Stop();
        isLooping = false;
    });
}

void Music::Stop(double seconds) {
    nameMusicCurrent = {};
    FadeOut(seconds);
}

// Fades out both track players, because both are playing while a track returns to the start of its
// loop.
void Music::FadeOut(double seconds, std::function<void()> onFinished) {
    loopTimeStart = loopTimeEnd = 0;
    isChanging = isLooping = false;
    FadeVolumeTo(channels[0], 0, seconds, [this] { channels[0].player->Stop(); });
    FadeVolumeTo(channels[1], 0, seconds, [this, then = std::move(onFinished)] {
        channels[1].player->Stop();
        if (then) then();
    });
}

void Music::Mute(bool willMute) {
    for (MusicChannel& channel : channels) channel.player->SetMuted(willMute);
}

void Music::FadeVolumeTo(MusicChannel& channel, float volume, double seconds,
                         std::function<void()> onFinished) {
    app.loop.Stop(channel.fadeTween);
    const float startVolume = channel.player->Volume();
    channel.fadeTween =
        app.loop.Tween(*this, seconds, [=, player = channel.player.get()](double progress) {
            player->SetVolume(std::lerp(startVolume, volume, float(progress)));
            if (progress == 1 && onFinished) onFinished();
        });
}
