#pragma once
#include <filesystem>
#include <map>
#include <string>

#include "engine/screen/3d/Palette.h"
#include "engine/screen/3d/WarningZone.h"

// Visual effects, which are defined in a text file. A running effect only consists of a name, a
// position and an age. All its particles are computed from these in each frame, so no particles are
// left over when an effect starts again.

// Emits a burst of particles. Normally each particle has a limited life. But if an endless emitter
// has only one particle or fixed places for them, the particles stay and change back and forth
// between their first and their last look.
struct ParticleEmitter {
    std::string model;  // name of a 3D model to show instead of the picture
    float pictureIndex = 0, particleCount = 1;

    // delay: seconds until the first particle appears. spawnDuration: seconds from the first to the
    // last one.
    float delay = 0, spawnDuration = 0;
    glm::vec2 lifetime{0.5f}, speed{0}, height{0};  // minimum and maximum of each value
    glm::vec2 size{0.2f};  // size of a particle at the beginning and at the end of its life
    // Colour of a particle at the beginning and at the end of its life.
    glm::vec3 startColour{1}, endColour{1};
    // `flyInOffset`: particles start at this distance and fly in, faster and faster.
    glm::vec3 offset{0}, flyInOffset{0};
    // glow: 1 adds light to the background, 0 covers it. opacity: 1 is opaque.
    float glow = 0, opacity = 1;
    // radius: particles appear within it. upwardFraction: the part of their speed that is directed
    // upward.
    float radius = 0, upwardFraction = 0.5f;
    float gravity = 0, airDrag = 0, spinSpeed = 0, orbitSpeed = 0;
    float stretch = 1, rotation = 0, tilt = 0, growDuration = 0;
    // rowWidth: width of a row of particles. spreadAngle: particles fly forward within an angle of
    // so many degrees.
    float rowWidth = 0, spreadAngle = 0;

    // liesFlat: on the floor. standsUpright: upright. If both are false, particles face the camera.
    bool liesFlat = false, standsUpright = false;
    bool isEndless = false, movesTowardCentre = false, hasEvenlySpacedParticles = false,
         dissolvesModel = false, staysAtSpawnPosition = false;
    // For beams. spansBeam: a particle is as long as the beam. isSpreadAlongBeam: particles are
    // spread along the beam. isAtBeamEnd: particles are at its end.
    bool spansBeam = false, isSpreadAlongBeam = false, isAtBeamEnd = false;
    bool isOnFloor = false;  // the particles are on the floor, however high the effect is
};

struct Effect {
    std::vector<ParticleEmitter> particleEmitters;
    std::vector<WarningZone> zones;
    float duration = 0;      // seconds until the last particle is gone; 0: endless
    float firstHitTime = 0;  // seconds until the effect first hits; until then it is a warning
    float beamLength = 0;    // length of the effect if it is a beam
};

// All visual effects that the effects file defines, by name.
class Effects {
public:
    Effects(const std::filesystem::path& file, const Palette& palette);  // throws ContentError

    const Effect* Find(const std::string& name) const;
    const std::map<std::string, Effect>& All() const { return effects; }

private:
    std::map<std::string, Effect> effects;
};

// A running effect at one moment: its position, its age, and settings that change its look.
struct EffectState {
    glm::vec3 position{0};
    float yaw = 0;  // radians
    float scale = 1, age = 0;
    std::uint32_t seed = 1;
    // Seconds until the attack first hits, as the game rules define them. The effect's warning is
    // stretched to this time. 0: the warning keeps its own duration.
    float firstHitTime = 0;
    float beamLength = 0;   // above 0: current length of the beam
    float stopTime = 0;     // above 0: endless emitters stop at this age
    glm::vec3 velocity{0};  // speed of the effect itself; trails stay behind
    glm::vec3 tint{1};
    bool showsWarningZones = true;  // false: the effect's warning zones are not shown
};

struct EffectModel {  // a 3D model that an effect shows
    const std::string* modelName;
    glm::mat4 worldMatrix;
    float progress;        // point in the model's clip, from 0 to 1
    float dissolveHeight;  // the model is dissolved up to this height; below 0: not at all
};

void EmitParticles(const Effect& effect, const EffectState& effectState,
                   std::vector<Particle>& particles, std::vector<ActiveWarningZone>& zones,
                   std::vector<EffectModel>& models);
bool IsOver(const Effect& effect, const EffectState& effectState);
