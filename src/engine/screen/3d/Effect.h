#pragma once
#include <filesystem>
#include <map>
#include <string>

#include "engine/screen/3d/Palette.h"
#include "engine/screen/3d/WarningZone.h"

// Visual effects, which are defined in a text file. A running effect stores no particles. They are
// all computed in each frame from its EffectState, for example from its age.

// Emits particles, once or endlessly. Normally each particle disappears after its lifetime. But if
// an endless emitter has only one particle, or evenly spaced ones, these particles stay at least
// until the effect is stopped. They change back and forth between their first and their last look.
struct ParticleEmitter {
    std::string model;        // name of a 3D model to show instead of the picture
    float pictureIndex = 0;   // index from FindParticlePicture
    float particleCount = 1;  // a whole number, stored as a float for calculations

    float delay = 0;           // seconds until the first particle appears
    float spawnDuration = 0;   // seconds in which the particles appear one after the other
    glm::vec2 lifetime{0.5f};  // minimum and maximum in seconds
    glm::vec2 speed{0};        // minimum and maximum speed of the particles
    glm::vec2 height{0};       // minimum and maximum height at which particles appear
    glm::vec2 size{0.2f};      // at the beginning and at the end of a particle's life
    glm::vec3 startColour{1};
    glm::vec3 endColour{1};
    glm::vec3 offset{0};
    glm::vec3 flyInOffset{0};  // particles start displaced by this and accelerate to their place
    float glow = 0;            // 1: particles add light to the background, 0: they cover it
    float opacity = 1;
    float radius = 0;             // particles appear within this distance from the middle
    float upwardFraction = 0.5f;  // part of the particles' speed that is directed upward
    float gravity = 0;
    float airDrag = 0;
    float spinSpeed = 0;     // degrees per second by which each particle turns
    float orbitSpeed = 0;    // degrees per second by which particles circle the middle
    float stretch = 1;       // width of a particle divided by its length
    float rotation = 0;      // degrees by which each particle is turned
    float tilt = 0;          // degrees by which a 3D model is tilted forward
    float growDuration = 0;  // seconds in which a particle grows, and shrinks at its end
    float rowWidth = 0;      // width of a row of particles; 0: they are not in a row
    float spreadAngle = 0;   // above 0: particles fly forward, spread over this angle in degrees

    // Particles face the camera unless they lie flat, stand upright or span a beam.
    bool liesFlat = false;
    bool standsUpright = false;
    bool isEndless = false;
    bool movesTowardCentre = false;
    bool hasEvenlySpacedParticles = false;  // on a circle around the middle
    bool dissolvesModel = false;
    bool staysAtSpawnPosition = false;  // particles do not move with the effect, as in a trail
    bool spansBeam = false;             // each particle is as long as the effect's beam
    bool isSpreadAlongBeam = false;
    bool isAtBeamEnd = false;
    bool isOnFloor = false;  // the particles are on the floor, however high the effect is
};

struct Effect {
    std::vector<ParticleEmitter> particleEmitters;
    std::vector<WarningZone> zones;  // warnings on the floor where the effect will hit
    float duration = 0;              // seconds until all particles and zones are gone; 0: endless
    float firstHitTime = 0;  // seconds until the effect first hits; until then it is a warning
    float beamLength = 0;    // length of the effect if it is a beam
};

class Effects {
public:
    Effects(const std::filesystem::path& file, const Palette& palette);  // throws ContentError

    const Effect* Find(const std::string& name) const;  // null if there is no such effect
    const std::map<std::string, Effect>& All() const { return effects; }

private:
    std::map<std::string, Effect> effects;
};

// A running effect at one moment: its position, its age, and settings that change its look.
struct EffectState {
    glm::vec3 position{0};
    float yaw = 0;  // radians
    float scale = 1;
    float age = 0;  // seconds since the effect started, counted at its own speed
    std::uint32_t seed = 1;
    // Seconds until the attack first hits, as the game rules define them. The effect's warning is
    // stretched to this time. 0: the warning keeps its own duration.
    float firstHitTime = 0;
    float beamLength = 0;   // above 0: current length of the beam
    float stopTime = 0;     // above 0: endless emitters stop at this age
    glm::vec3 velocity{0};  // how fast the caller moves the effect, so that trails stay behind
    glm::vec3 tint{1};      // factor for the colours of all particles except 3D models
    bool showsWarningZones = true;
};

struct EffectModel {  // a 3D model that an effect shows in one frame
    const std::string* modelName;
    glm::mat4 worldMatrix;
    float progress;  // point in the model's clip, from 0 to 1
    // Height above the floor up to which the model is dissolved. Below 0: not at all.
    float dissolveHeight;
};

void EmitParticles(const Effect& effect, const EffectState& effectState,
                   std::vector<Particle>& particles, std::vector<ActiveWarningZone>& zones,
                   std::vector<EffectModel>& models);
bool HasEffectEnded(const Effect& effect, const EffectState& effectState);
