#pragma once
#include <glm/glm.hpp>
#include <string_view>

#include "engine/screen/Gl.h"

struct Particle {  // one particle
    glm::vec3 place;
    float size, turn, stretch;
    glm::vec4 colour;  // a = 0 adds light, a = 1 covers
    float picture;     // from PictureOfSpark
    float pose;        // 0 faces the camera, 1 lies on the ground, 2 stands upright
};

// Particles have few pictures, which lie in one texture, 16 in a row, and are drawn by formula.
inline constexpr int sparkPictureRows = 2;
GlTexture MakeParticleTexture();

// The number of a picture such as "ring" or "petal"; -1 without it.
int FindParticlePicture(std::string_view name);
