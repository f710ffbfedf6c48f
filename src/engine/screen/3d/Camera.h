#pragma once
#include <glm/glm.hpp>

struct Camera {
    glm::vec3 eye{0, 40, -40};
    glm::vec3 rotation{45, 0, 0};  // degrees: down, to the right, and tilted to the side
    float fieldOfView = 20;        // degrees between the lower and the upper edge of the picture

    glm::mat4 ComputeViewMatrix() const;
    // Returns the matrix that converts points of the world to picture coordinates from -1 to 1.
    glm::mat4 ComputeViewProjection(float aspectRatio) const;

    // Returns where a point of the world is on a screen of this size, in pixels from the bottom
    // left. z is its distance in front of the camera; it is below 0 if the point is behind it.
    glm::vec3 ToScreenPoint(glm::vec3 worldPoint, glm::ivec2 screenSize) const;
};

struct Atmosphere {  // the sky, light, fog and water of a scene
    glm::vec3 skyBottomColour{0.55f, 0.8f, 0.9f}, skyTopColour{0.8f, 0.95f, 1};
    glm::vec3 lightColour{1.08f, 1.02f, 0.92f};  // colour factor where the sun shines
    glm::vec3 shadeColour{0.62f, 0.62f, 0.86f};  // colour factor in the shade
    glm::vec3 rimLightColour{1, 0.95f, 0.8f};
    glm::vec3 sunDirection{-0.45f, 0.8f, -0.35f};  // direction from the scene to the sun
    float fogDepth = 5;      // distance below the floor at which fog hides everything
    float vignette = 0;      // how much darker the corners of the picture are
    float waterOpacity = 0;  // opacity of the water; above 0, the water reflects the scene
    bool hasSky = true;      // false: the background stays transparent
};
