/*
 * Builds a piano or four ducks at the place where the player stands, and plays a sound, a coloured
 * effect and, for ducks, a hop for each note. The toy does not follow the player afterwards; the
 * ducks only turn to face them. Sing merely records when each duck starts and to which side it
 * leans, and MoveDucks derives the pose from these values in each frame. Hide shrinks the whole
 * toy and then destroys its object.
 */
#include "game/battle/fighters/view/ToyView.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/ToyNet.h"

static constexpr double growSeconds = 0.3;
static constexpr float pianoSize = 1.2f;

// Positions of the ducks in front of the player, who directs them. They leave space for what is
// shown above the player's head.
struct DuckPlacement {
    float size, x, z;  // the position is relative to a point `duckDistance` ahead of the player
};
static constexpr DuckPlacement duckPlacements[] = {
    {1.6f, -2.4f, -1.7f}, {1.3f, -1.4f, -0.5f}, {1.45f, 1.4f, -0.5f}, {1.2f, 2.4f, -1.7f}};
static constexpr float duckDistance = 3;
static constexpr glm::vec3 pianoOffset(-0.72f, 0, 0.72f);

// Keys beyond the last colour start again from the first, so key 7 has the colour of key 0. Keys
// must not be negative.
glm::vec3 GetPianoKeyColour(std::int32_t key) {
    static constexpr glm::vec3 colours[] = {{1, .5f, .5f},     {1, .7f, .4f},    {1, .85f, .35f},
                                            {.5f, .87f, .55f}, {.4f, .8f, .85f}, {.45f, .65f, 1},
                                            {.75f, .6f, 1}};
    return colours[key % std::size(colours)];
}

ToyView::ToyView(Object& object, const Transform& player, ToyType type)
    : Component(object),
      player(player),
      type(type),
      transform(object.Add<Transform>(player.WorldPosition())) {
    type == ToyType::DUCK ? AddDucks() : AddPiano();
}

void ToyView::AddPiano() {
    transform.position += pianoOffset;
    transform.SetYaw(-45);
    object.Add<ModelRenderer>(app.Get<Models>().Get(Models::Environment, "piano"));
    AnimateValue<float>(
        app.loop, *this, 0, pianoSize, growSeconds,
        [this](float size) { transform.scale = glm::vec3(size); }, {}, EaseBack);
}

void ToyView::AddDucks() {
    // The offset is along the world's z axis, whichever way the player faces.
    transform.position.z += duckDistance;
    for (const DuckPlacement& placement : duckPlacements) {
        Object& duck = object.AddChild("duck");
        auto& duckTransform = duck.Add<Transform>(glm::vec3(placement.x, 0, placement.z));
        duck.Add<ModelRenderer>(app.Get<Models>().Get(Models::Environment, "Duck"));
        ducks.push_back({duckTransform});
    }
    // Only the height grows; width and depth are final from the start. Halfway, at size 0.5, the
    // first duck has the scale (1.6, 0.8, 1.6). The index links a duck to its placement, so both
    // lists must keep the same order.
    AnimateValue<float>(
        app.loop, *this, 0, 1, growSeconds,
        [this](float size) {
            for (std::size_t i = 0; i < ducks.size(); ++i)
                ducks[i].transform.scale = duckPlacements[i].size * glm::vec3(1, size, 1);
        },
        {}, EaseBack);
}

static std::string GetSoundName(ToyType type, std::int32_t key) {
    // Keys count from 0 but sound names from 1: key 0 of the piano is "piano1".
    return (type == ToyType::PIANO ? "piano" : "duck") + std::to_string(key + 1);
}

void ToyView::Update() {
    // Loading all sounds at once would delay a frame, so each frame loads only one.
    if (loadedSoundCount < ToyNet::pianoKeyCount)
        app.Get<Audio>().PreloadSound(GetSoundName(type, loadedSoundCount++),
                                      AssetGroups::UIType::BATTLE);
    MoveDucks();
}

void ToyView::MoveDucks() {
    static constexpr float hopHeight = 0.3f, swayDegrees = 16;
    static constexpr double singSeconds = 0.28;
    for (Duck& duck : ducks) {
        // A start time in the future gives a negative value that is clamped to 0, so a delayed
        // duck waits on the ground. The initial time of -1 is already more than 0.28 seconds in
        // the past, so new ducks rest too.
        const double progress =
            std::clamp((app.loop.clock.time - duck.duckLastSangAt) / singSeconds, 0.0, 1.0);
        // Half a sine wave rises and returns to the ground: 0.14 seconds after the start, progress
        // is 0.5 and the amplitude 1, which means a hop of 0.3 and a lean of 16 degrees.
        const float amplitude = static_cast<float>(std::sin(progress * std::numbers::pi));
        duck.transform.position.y = hopHeight * amplitude;
        // Without the player the ducks keep their last rotation but still finish their hop.
        if (!player) continue;
        const glm::vec3 offset = player->WorldPosition() - duck.transform.WorldPosition();
        // The right factor applies first: the duck leans about its own z axis and is then turned
        // towards the player. In the other order the lean would depend on where the player is.
        duck.transform.rotation =
            glm::angleAxis(std::atan2(offset.x, offset.z), glm::vec3(0, 1, 0)) *
            glm::angleAxis(glm::radians(duck.duckLeanDirection * swayDegrees * amplitude),
                           glm::vec3(0, 0, 1));
    }
}

void ToyView::PlayNote(std::int32_t key) {
    const bool isPiano = type == ToyType::PIANO;
    app.Get<Audio>().PlayShortNoDelay(GetSoundName(type, key), false, AssetGroups::UIType::BATTLE);
    if (!isPiano) Sing(key);
    // The position is relative to the toy, as are those of the ducks. Key 5 belongs to duck 5 % 4
    // = 1.
    const glm::vec3 position =
        isPiano ? glm::vec3(0) : ducks[key % ducks.size()].transform.position;
    if (RunningEffect* noteEffect = PlayEffect(object, "PianoPS", position))
        noteEffect->effectState.tint = GetPianoKeyColour(key);
}

// All ducks sing. The one that belongs to the key starts, the others follow with short delays.
void ToyView::Sing(std::int32_t key) {
    static constexpr double delayPerDuck = 0.04;
    for (std::size_t i = 0; i < ducks.size(); ++i) {
        // For key 5, duck 1 starts at once, ducks 0 and 2 after 0.04 seconds and duck 3 after
        // 0.08.
        const int distance = std::abs(int(i) - key % int(ducks.size()));
        ducks[i].duckLastSangAt = app.loop.clock.time + delayPerDuck * distance;
        // Changing sides on every note makes the ducks sway to and fro during a melody.
        ducks[i].duckLeanDirection = -ducks[i].duckLeanDirection;
    }
}

void ToyView::Hide() {
    // Shrinking starts from the current scale, because the root of a piano is scaled by pianoSize
    // while that of the ducks is not.
    const glm::vec3 size = transform.scale;
    AnimateValue<float>(
        app.loop, *this, 1, 0, growSeconds,
        [this, size](float scaleFactor) { transform.scale = scaleFactor * size; },
        [this] { object.Destroy(); });
}
