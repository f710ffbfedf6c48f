#pragma once
#include <glm/glm.hpp>
#include <vector>

#include "engine/screen/3d/Particle.h"
#include "engine/screen/3d/WarningZone.h"

class GpuModel;

struct ModelInstance {  // a 3D model that is drawn in one frame
    // Only actors have outlines. Only actors and props cast shadows, and shadows fall only on the
    // ground and on water.
    enum Kind { Actor, Prop, Ground, Backdrop, Water };

    const GpuModel* gpuModel = nullptr;
    glm::mat4 worldMatrix{1};
    // For each bone: the matrix from its rest pose to its current pose. Empty: the model is not
    // animated.
    std::vector<glm::mat4> boneMatrices;
    Kind kind = Actor;
    glm::vec4 flashColour{0};  // colour, and its strength as alpha
    float extraBrightness = 0;
    // Height above the floor up to which the model is dissolved. Below 0: not at all.
    float dissolveHeight = -1;
    // True: props, and actors with `canTurnTransparent`, turn half transparent where they hide this
    // actor.
    bool isVisibleBehindProps = false;
    bool canTurnTransparent = false;
};

struct VisibleObjects {
    std::vector<ModelInstance> models;
    std::vector<Particle> particles;
    std::vector<ActiveWarningZone> zones;
};
