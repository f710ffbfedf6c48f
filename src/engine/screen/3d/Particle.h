#pragma once
#include <glm/glm.hpp>
#include <string_view>

#include "engine/screen/Gl.h"

struct Particle {
    glm::vec3 position;
    float size;          // half the length of the particle, in world units
    float rotation;      // radians
    float stretch;       // width of the particle divided by its length
    glm::vec4 colour;    // alpha 0: adds light to the background; 1: covers it
    float pictureIndex;  // index from FindParticlePicture
    float orientation;   // 0 faces the camera, 1 lies on the ground, 2 stands upright
};

// The pictures of particles are computed by formulas and stored in one texture, 16 in a row.
inline constexpr int particlePictureRows = 2;
GlTexture MakeParticleTexture();

// Returns the index of a picture, such as "ring" or "petal", or -1 if there is none.
int FindParticlePicture(std::string_view name);
