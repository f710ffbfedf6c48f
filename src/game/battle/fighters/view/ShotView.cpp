#include "game/battle/fighters/view/ShotView.h"

#include <algorithm>

#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/fighters/Projectile.h"

struct ShotSounds {
    std::string_view path, loosed, hits;
};

static constexpr ShotSounds sounds[] = {
    {"ArrowDragon", "fire13", "dark9"},
    {"ArrowDragonPlayerBoss", "fire13", "dark9"},
    {"ArrowRPG", "fire13", "dark9"},
    {"ArrowSnowBall", "", ""},
    {"ArrowSnowBallBig", "", ""},
    {"ArrowTornado", "wind3", ""},
    {"ArrowTornadoZero", "wind3", "fire4"},
    {"ArrowTornadoZeroPlayerBoss", "wind3", "fire4"},
    {"", "", "ice8"},  // all others
};

static void Play(App& app, std::string_view sound) {
    if (!sound.empty()) app.Get<Audio>().PlayShort(std::string(sound), AssetGroups::UIType::BATTLE);
}

void ShowShot(Projectile& shot) {
    const std::string name = shot.data.path;
    const ShotSounds& sound = *std::ranges::find_if(
        sounds, [&](const ShotSounds& row) { return row.path == name || row.path.empty(); });
    Play(shot.app, sound.loosed);
    const Ref<RunningEffect> body = PlayEffect(shot.object, name, {}, 0, shot.data.scale);
    shot.ended.Listen(shot, [&shot, &sound, name, body](bool hasHit) {
        if (body) body->object.Destroy();
        PlayEffect(shot.object, name + "Hit", {}, 0, shot.data.scale);
        if (hasHit) Play(shot.app, sound.hits);
    });
}
