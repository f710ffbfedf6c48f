#include "server/SeedPictures.h"

#include <glm/glm.hpp>
#include <span>

#include "engine/jpeg/Jpeg.h"

using glm::vec2, glm::vec3;

static constexpr int side = 256;

namespace {

// A coloured shape, part of the drawing of a head. In its coordinates the middle of the head is (0,
// 0), the edges are at about 0.6, and the y axis points down.
struct Form {
    int colour;
    vec2 at, half;
    bool isTwin = false;  // the shape appears a second time, mirrored at the vertical axis
    float turn = 0;       // rotation in degrees
    // 2 is an ellipse; lower values are more pointed, higher ones are boxes with round corners
    float roundness = 2;
};

constexpr int ink = 0x3a2c4e, white = 0xffffff, cheek = 0xf79aa8;

constexpr Form fox[] = {
    {0xe8783a, {0.36f, -0.42f}, {0.2f, 0.34f}, true, 24, 1.4f},
    {0x5a3340, {0.37f, -0.43f}, {0.1f, 0.2f}, true, 24, 1.4f},
    {0xf28a45, {0, 0.04f}, {0.6f, 0.5f}},
    {0xfff3e2, {0.27f, 0.26f}, {0.3f, 0.25f}, true, -18},
    {0xfff3e2, {0, 0.4f}, {0.24f, 0.14f}},
    {0xfbc08a, {0, -0.3f}, {0.06f, 0.06f}},
    {0xfbc08a, {0.14f, -0.26f}, {0.05f, 0.05f}, true},
    {ink, {0.26f, 0.04f}, {0.06f, 0.08f}, true},
    {cheek, {0.41f, 0.2f}, {0.08f, 0.05f}, true},
    {ink, {0, 0.26f}, {0.08f, 0.055f}},
};
constexpr Form rabbit[] = {
    {0xf3ecf8, {0.2f, -0.5f}, {0.13f, 0.36f}, true, 10},
    {0xf7b3c6, {0.2f, -0.5f}, {0.06f, 0.25f}, true, 10},
    {0xf9f4fc, {0, 0.12f}, {0.54f, 0.46f}},
    {0x7c5fc4, {0.22f, 0.08f}, {0.07f, 0.09f}, true},
    {cheek, {0.36f, 0.24f}, {0.09f, 0.055f}, true},
    {0xee7f9c, {0, 0.2f}, {0.05f, 0.035f}},
    {white, {0, 0.33f}, {0.07f, 0.08f}, false, 0, 5},
};
constexpr Form unicorn[] = {
    {0xffd166, {0, -0.58f}, {0.1f, 0.34f}, false, 0, 1.3f},
    {0xf6f1ff, {0.36f, -0.36f}, {0.12f, 0.2f}, true, 28, 1.6f},
    {0xf9f6ff, {0, 0}, {0.48f, 0.5f}},
    {0x9fd8f6, {-0.34f, -0.3f}, {0.2f, 0.17f}},
    {0xc9b2f5, {-0.12f, -0.4f}, {0.2f, 0.16f}},
    {0xf7a8c8, {0.12f, -0.4f}, {0.18f, 0.14f}},
    {0xffd9e2, {0, 0.34f}, {0.38f, 0.24f}},
    {ink, {0.24f, 0.02f}, {0.06f, 0.085f}, true},
    {0xd98aa2, {0.12f, 0.32f}, {0.035f, 0.045f}, true},
};
constexpr Form ghost[] = {
    {0xf7f9ff, {0, 0.1f}, {0.5f, 0.52f}, false, 0, 2.6f},
    {0x5c7fe0, {0.1f, -0.44f}, {0.42f, 0.34f}, false, 12, 1.6f},
    {0x5c7fe0, {0.46f, -0.42f}, {0.24f, 0.1f}, false, 40},
    {white, {0.6f, -0.24f}, {0.11f, 0.11f}},
    {0xdfe8ff, {0, -0.2f}, {0.53f, 0.11f}},
    {ink, {0.2f, 0.1f}, {0.09f, 0.03f}, true, -8},
    {cheek, {0.33f, 0.24f}, {0.08f, 0.05f}, true},
    {ink, {0, 0.28f}, {0.05f, 0.06f}},
};
constexpr Form penguin[] = {
    {0x4b5fa8, {0, 0}, {0.56f, 0.56f}},
    {0xfdfbff, {0.2f, 0.06f}, {0.28f, 0.34f}, true},
    {0xfdfbff, {0, 0.28f}, {0.38f, 0.24f}},
    {ink, {0.2f, 0}, {0.06f, 0.08f}, true},
    {0xffb347, {0, 0.16f}, {0.12f, 0.08f}, false, 0, 1.6f},
    {cheek, {0.34f, 0.18f}, {0.08f, 0.05f}, true},
};
constexpr Form whale[] = {
    {0x9fe0f7, {0.14f, -0.58f}, {0.09f, 0.16f}, true, 28},
    {0x6fb0e8, {0, 0.08f}, {0.64f, 0.5f}},
    {0xe9f6ff, {0, 0.38f}, {0.5f, 0.24f}},
    {ink, {0.36f, 0.08f}, {0.055f, 0.075f}, true},
    {cheek, {0.46f, 0.22f}, {0.08f, 0.05f}, true},
    {0x4a86c4, {0, 0.24f}, {0.14f, 0.025f}},
};
constexpr Form bee[] = {
    {0x6a4a4a, {0.22f, -0.5f}, {0.03f, 0.2f}, true, 18},
    {0x6a4a4a, {0.3f, -0.68f}, {0.07f, 0.07f}, true},
    {0xdff4ff, {0.6f, -0.1f}, {0.24f, 0.16f}, true, -30},
    {0xffd04f, {0, 0.06f}, {0.54f, 0.5f}},
    {0x6a4a4a, {0, -0.3f}, {0.36f, 0.07f}, false, 0, 3},
    {ink, {0.22f, 0.04f}, {0.07f, 0.1f}, true},
    {white, {0.2f, 0}, {0.025f, 0.03f}, true},
    {cheek, {0.36f, 0.2f}, {0.08f, 0.05f}, true},
    {ink, {0, 0.22f}, {0.07f, 0.03f}},
};
constexpr Form bear[] = {
    {0xa8765a, {0.42f, -0.4f}, {0.18f, 0.18f}, true},
    {0xf0c9a0, {0.42f, -0.39f}, {0.1f, 0.1f}, true},
    {0xb5835f, {0, 0.04f}, {0.6f, 0.54f}},
    {0xf6dcb8, {0, 0.24f}, {0.28f, 0.22f}},
    {ink, {0.27f, 0}, {0.055f, 0.07f}, true},
    {ink, {0, 0.15f}, {0.1f, 0.065f}},
    {cheek, {0.42f, 0.16f}, {0.09f, 0.055f}, true},
    {ink, {0, 0.29f}, {0.06f, 0.02f}},
};
constexpr Form pig[] = {
    {0xf58fae, {0.4f, -0.38f}, {0.17f, 0.2f}, true, 40, 1.5f},
    {0xfbb0c6, {0, 0.04f}, {0.6f, 0.52f}},
    {0xf58fae, {0, 0.18f}, {0.21f, 0.15f}},
    {0xb04e72, {0.075f, 0.18f}, {0.035f, 0.055f}, true},
    {ink, {0.29f, -0.02f}, {0.055f, 0.075f}, true},
    {0xf77f9c, {0.42f, 0.18f}, {0.08f, 0.05f}, true},
};
constexpr Form cat[] = {
    {0x8f86c9, {0.36f, -0.36f}, {0.2f, 0.3f}, true, 18, 1.35f},
    {0xf7b3c6, {0.36f, -0.35f}, {0.1f, 0.17f}, true, 18, 1.35f},
    {0xa59cdc, {0, 0.08f}, {0.6f, 0.48f}},
    {0xe9e4fb, {0.1f, 0.26f}, {0.15f, 0.12f}, true},
    {0x8f86c9, {0, -0.28f}, {0.035f, 0.1f}},
    {0x8f86c9, {0.13f, -0.26f}, {0.03f, 0.08f}, true},
    {0xffe27a, {0.27f, 0.04f}, {0.1f, 0.1f}, true},
    {ink, {0.27f, 0.04f}, {0.035f, 0.085f}, true},
    {0xee7f9c, {0, 0.19f}, {0.05f, 0.035f}},
};
constexpr Form hen[] = {
    {0xee5f68, {0, -0.52f}, {0.12f, 0.17f}},
    {0xee5f68, {0.16f, -0.46f}, {0.1f, 0.13f}, true, 20},
    {0xfff6e4, {0, 0.06f}, {0.54f, 0.52f}},
    {0xee5f68, {0, 0.36f}, {0.09f, 0.13f}},
    {0xffae42, {0, 0.17f}, {0.13f, 0.11f}, false, 0, 1.5f},
    {ink, {0.24f, 0.02f}, {0.055f, 0.075f}, true},
    {cheek, {0.36f, 0.18f}, {0.09f, 0.055f}, true},
};
constexpr Form dragon[] = {
    {0xffd166, {0.27f, -0.52f}, {0.09f, 0.26f}, true, 22, 1.4f},
    {0x3fae9f, {0.56f, -0.14f}, {0.2f, 0.13f}, true, -24, 1.4f},
    {0x56c4b2, {0, -0.02f}, {0.52f, 0.46f}},
    {0x8fe0cc, {0, 0.26f}, {0.42f, 0.26f}},
    {ink, {0.25f, -0.04f}, {0.06f, 0.085f}, true},
    {white, {0.23f, -0.07f}, {0.022f, 0.028f}, true},
    {0x2f8a80, {0.12f, 0.18f}, {0.03f, 0.035f}, true},
    {cheek, {0.4f, 0.14f}, {0.08f, 0.05f}, true},
    {0x2f8a80, {0, 0.33f}, {0.13f, 0.022f}},
};
constexpr std::span<const Form> heads[] = {fox, rabbit, unicorn, ghost, penguin, whale,
                                           bee, bear,   pig,     cat,   hen,     dragon};

constexpr int pastels[] = {0xbfe6f7, 0xffd9c7, 0xd9d2fb, 0xc9efd6, 0xffe9ae, 0xffd0df};

vec3 ColourOf(int hex) { return vec3(hex >> 16, hex >> 8 & 255, hex & 255) / 255.0f; }

// Returns the distance to the edge of a shape. It is negative inside, and only accurate near the
// edge. `position` is relative to the shape's centre and rotation.
float Distance(const Form& form, vec2 from) {
    const float power = form.roundness;
    const vec2 share = glm::abs(from) / form.half;
    const vec2 steep = power == 2 ? share : glm::pow(share, vec2(power - 1));
    const float sum = glm::dot(share, steep);
    const float reach = power == 2 ? glm::sqrt(sum) : glm::pow(sum, 1 / power);
    const float slope = glm::length(steep / form.half) * reach / glm::max(sum, 1e-6f);
    const float corner = power > 2 ? 1.2f : 1;
    const float atLeast = glm::length(from) - corner * glm::max(form.half.x, form.half.y);
    return glm::max((reach - 1) / glm::max(slope, 1e-6f), atLeast);
}

glm::mat2 Turned(float degrees) {
    const float angle = glm::radians(degrees);
    return {glm::cos(angle), glm::sin(angle), -glm::sin(angle), glm::cos(angle)};
}

class Portrait {
public:
    Portrait(std::span<const Form> head, vec3 ground, RandomSource& chance) {
        const auto about = [&](float middle, float spread) {
            return middle + spread * (static_cast<float>(RandomBelow(1001, chance)) / 500 - 1);
        };
        size = about(1, 0.05f) * side / 2;
        middle = vec2(about(0.5f, 0.03f), 0.57f) * float(side);
        upright = Turned(about(0, 9));
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                colours.push_back(
                    glm::mix(vec3(1), ground, 0.3f + 0.5f * static_cast<float>(x + y) / side));
        AddSticker(head);
        for (const Form& form : head)
            Visit(form, 0, [&](int pixel, float away) { Lay(pixel, ColourOf(form.colour), away); });
    }

    std::string Jpeg() const {
        Pixels photo{side, side, {}};
        for (const vec3& colour : colours)
            for (int i = 0; i < 3; ++i)
                photo.rgb.push_back(static_cast<unsigned char>(255 * colour[i]));
        return EncodeJpeg(photo);
    }

private:
    // Draws a white border around the whole head and a soft shadow below it, like a sticker.
    void AddSticker(std::span<const Form> head) {
        constexpr float edge = 0.06f, shadow = 0.2f;
        constexpr int lower = 10;  // pixels by which the shadow is lower than the head
        std::vector<float> nearest(colours.size(), shadow);
        for (const Form& form : head)
            Visit(form, shadow,
                  [&](int pixel, float away) { nearest[pixel] = glm::min(nearest[pixel], away); });
        for (int pixel = lower * side; pixel < side * side; ++pixel)
            colours[pixel] *=
                0.78f + 0.22f * glm::smoothstep(0.0f, shadow, nearest[pixel - lower * side]);
        for (int pixel = 0; pixel < side * side; ++pixel)
            Lay(pixel, vec3(1), nearest[pixel] - edge);
    }

    void Lay(int pixel, vec3 colour, float away) {
        const float covered = glm::clamp(0.5f - away * size, 0.0f, 1.0f);
        colours[pixel] = glm::mix(colours[pixel], colour, covered);
    }

    // Calls visit(pixel, distance) for all pixels up to `maxDistance` away from the shape.
    void Visit(const Form& form, float near, auto visit) const {
        for (const float hand : {1.0f, -1.0f}) {
            if (hand < 0 && !form.isTwin) break;
            const vec2 spot = middle + size * (upright * vec2(hand * form.at.x, form.at.y));
            const glm::mat2 back = transpose(upright * Turned(hand * form.turn)) / size;
            const float far = size * (near + 1.2f * glm::max(form.half.x, form.half.y)) + 1;
            const glm::ivec2 low = glm::max(glm::ivec2(spot - far), 0);
            const glm::ivec2 high = glm::min(glm::ivec2(spot + far), side - 1);
            for (int y = low.y; y <= high.y; ++y)
                for (int x = low.x; x <= high.x; ++x)
                    visit(y * side + x, Distance(form, back * (vec2(x, y) - spot)));
        }
    }

    std::vector<vec3> colours;
    float size;  // pixels for a length of 1 in the coordinates of the shapes
    vec2 middle;
    glm::mat2 upright;
};

}  // namespace

std::string PaintPhoto(RandomSource& chance) {
    const std::span<const Form> head = heads[RandomBelow(std::size(heads), chance)];
    const int ground = pastels[RandomBelow(std::size(pastels), chance)];
    return Portrait(head, ColourOf(ground), chance).Jpeg();
}

std::string PaintBan() {
    constexpr vec3 page(0.89f, 0.91f, 0.95f), sign(0.66f, 0.7f, 0.78f);
    constexpr float radius = 0.2f, line = 0.035f;
    Pixels picture{side, side, std::vector<unsigned char>(3 * side * side)};
    auto into = picture.rgb.begin();
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const vec2 at = vec2(x, y) / float(side) - 0.5f;
            const float fromRing = std::abs(glm::length(at) - radius);
            const bool isInside = glm::length(at) < radius;
            const float fromBar = isInside ? std::abs(at.x - at.y) / std::sqrt(2.0f) : 1;
            const float away = std::min(fromRing, fromBar) - line / 2;
            const vec3 colour = glm::mix(sign, page, glm::smoothstep(0.0f, 0.01f, away));
            for (int i = 0; i < 3; ++i) *into++ = static_cast<unsigned char>(255 * colour[i]);
        }
    return EncodeJpeg(picture);
}
