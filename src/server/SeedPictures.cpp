#include "server/SeedPictures.h"

#include <glm/glm.hpp>

#include "engine/photos/Jpeg.h"
#include "server/Draws.h"

using glm::vec2, glm::vec3;

static constexpr int side = 256;

// A hue from 0 to 1 as a soft colour.
static vec3 Pastel(float hue) {
    const vec3 phase = hue + vec3(0, 0.33f, 0.67f);
    return 0.72f + 0.28f * glm::cos(6.283f * phase);
}

std::string PaintPhoto(Chance& chance) {
    const auto share = [&] { return static_cast<float>(Below(1000, chance)) / 1000; };
    const float hue = share(), phase = share() * 6.283f, waves = 1 + 2 * share();
    const vec3 glow = Pastel(hue);
    const vec3 night = glm::mix(vec3(0.07f, 0.12f, 0.26f), vec3(0.2f, 0.11f, 0.32f), share());
    const vec2 moon(0.2f + 0.6f * share(), 0.2f + 0.2f * share());
    const float radius = 0.08f + 0.06f * share();

    Pixels photo{side, side, std::vector<unsigned char>(3 * side * side)};
    auto into = photo.rgb.begin();
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const vec2 at = vec2(x, y) / float(side);
            vec3 colour = glm::mix(night, glow, at.y * at.y);
            if (Below(700, chance) == 0) colour += 0.5f * (1 - at.y);  // a star
            const float distance = glm::distance(at, moon) / radius;
            colour += 0.35f * glm::exp(-distance);
            colour =
                glm::mix(vec3(1, 0.98f, 0.9f), colour, glm::smoothstep(0.95f, 1.05f, distance));
            for (int hill = 0; hill < 3; ++hill) {
                const float top =
                    0.62f + 0.12f * hill + 0.05f * glm::sin(phase * (hill + 1) + 6 * waves * at.x);
                if (at.y > top) colour = glm::mix(glow, night, 0.45f + 0.25f * hill);
            }
            for (int i = 0; i < 3; ++i)
                *into++ = static_cast<unsigned char>(255 * glm::clamp(colour[i], 0.0f, 1.0f));
        }
    return WriteJpeg(photo);
}
