#include "server/SeedPictures.h"

#include <glm/glm.hpp>
#include <span>

#include "engine/jpeg/Jpeg.h"

using glm::vec2, glm::vec3;

static constexpr int photoSize = 256;

namespace {

// A coloured shape, part of the drawing of a head. The origin is the middle of the head, whose
// edges are at about 0.6. The y axis points down.
struct HeadPart {
    int colour;  // RGB, such as 0xff8000
    vec2 centre, halfSize;
    bool isMirrored = false;    // the shape appears a second time, mirrored at the vertical axis
    float rotation = 0;         // degrees
    float cornerRoundness = 2;  // 2: an ellipse; lower: more pointed; higher: a rounded box
};

constexpr int inkColour = 0x3a2c4e, whiteColour = 0xffffff, cheekColour = 0xf79aa8;

constexpr HeadPart foxHead[] = {
    {0xe8783a, {0.36f, -0.42f}, {0.2f, 0.34f}, true, 24, 1.4f},
    {0x5a3340, {0.37f, -0.43f}, {0.1f, 0.2f}, true, 24, 1.4f},
    {0xf28a45, {0, 0.04f}, {0.6f, 0.5f}},
    {0xfff3e2, {0.27f, 0.26f}, {0.3f, 0.25f}, true, -18},
    {0xfff3e2, {0, 0.4f}, {0.24f, 0.14f}},
    {0xfbc08a, {0, -0.3f}, {0.06f, 0.06f}},
    {0xfbc08a, {0.14f, -0.26f}, {0.05f, 0.05f}, true},
    {inkColour, {0.26f, 0.04f}, {0.06f, 0.08f}, true},
    {cheekColour, {0.41f, 0.2f}, {0.08f, 0.05f}, true},
    {inkColour, {0, 0.26f}, {0.08f, 0.055f}},
};
constexpr HeadPart rabbitHead[] = {
    {0xf3ecf8, {0.2f, -0.5f}, {0.13f, 0.36f}, true, 10},
    {0xf7b3c6, {0.2f, -0.5f}, {0.06f, 0.25f}, true, 10},
    {0xf9f4fc, {0, 0.12f}, {0.54f, 0.46f}},
    {0x7c5fc4, {0.22f, 0.08f}, {0.07f, 0.09f}, true},
    {cheekColour, {0.36f, 0.24f}, {0.09f, 0.055f}, true},
    {0xee7f9c, {0, 0.2f}, {0.05f, 0.035f}},
    {whiteColour, {0, 0.33f}, {0.07f, 0.08f}, false, 0, 5},
};
constexpr HeadPart unicornHead[] = {
    {0xffd166, {0, -0.58f}, {0.1f, 0.34f}, false, 0, 1.3f},
    {0xf6f1ff, {0.36f, -0.36f}, {0.12f, 0.2f}, true, 28, 1.6f},
    {0xf9f6ff, {0, 0}, {0.48f, 0.5f}},
    {0x9fd8f6, {-0.34f, -0.3f}, {0.2f, 0.17f}},
    {0xc9b2f5, {-0.12f, -0.4f}, {0.2f, 0.16f}},
    {0xf7a8c8, {0.12f, -0.4f}, {0.18f, 0.14f}},
    {0xffd9e2, {0, 0.34f}, {0.38f, 0.24f}},
    {inkColour, {0.24f, 0.02f}, {0.06f, 0.085f}, true},
    {0xd98aa2, {0.12f, 0.32f}, {0.035f, 0.045f}, true},
};
constexpr HeadPart ghostHead[] = {
    {0xf7f9ff, {0, 0.1f}, {0.5f, 0.52f}, false, 0, 2.6f},
    {0x5c7fe0, {0.1f, -0.44f}, {0.42f, 0.34f}, false, 12, 1.6f},
    {0x5c7fe0, {0.46f, -0.42f}, {0.24f, 0.1f}, false, 40},
    {whiteColour, {0.6f, -0.24f}, {0.11f, 0.11f}},
    {0xdfe8ff, {0, -0.2f}, {0.53f, 0.11f}},
    {inkColour, {0.2f, 0.1f}, {0.09f, 0.03f}, true, -8},
    {cheekColour, {0.33f, 0.24f}, {0.08f, 0.05f}, true},
    {inkColour, {0, 0.28f}, {0.05f, 0.06f}},
};
constexpr HeadPart penguinHead[] = {
    {0x4b5fa8, {0, 0}, {0.56f, 0.56f}},
    {0xfdfbff, {0.2f, 0.06f}, {0.28f, 0.34f}, true},
    {0xfdfbff, {0, 0.28f}, {0.38f, 0.24f}},
    {inkColour, {0.2f, 0}, {0.06f, 0.08f}, true},
    {0xffb347, {0, 0.16f}, {0.12f, 0.08f}, false, 0, 1.6f},
    {cheekColour, {0.34f, 0.18f}, {0.08f, 0.05f}, true},
};
constexpr HeadPart whaleHead[] = {
    {0x9fe0f7, {0.14f, -0.58f}, {0.09f, 0.16f}, true, 28},
    {0x6fb0e8, {0, 0.08f}, {0.64f, 0.5f}},
    {0xe9f6ff, {0, 0.38f}, {0.5f, 0.24f}},
    {inkColour, {0.36f, 0.08f}, {0.055f, 0.075f}, true},
    {cheekColour, {0.46f, 0.22f}, {0.08f, 0.05f}, true},
    {0x4a86c4, {0, 0.24f}, {0.14f, 0.025f}},
};
constexpr HeadPart beeHead[] = {
    {0x6a4a4a, {0.22f, -0.5f}, {0.03f, 0.2f}, true, 18},
    {0x6a4a4a, {0.3f, -0.68f}, {0.07f, 0.07f}, true},
    {0xdff4ff, {0.6f, -0.1f}, {0.24f, 0.16f}, true, -30},
    {0xffd04f, {0, 0.06f}, {0.54f, 0.5f}},
    {0x6a4a4a, {0, -0.3f}, {0.36f, 0.07f}, false, 0, 3},
    {inkColour, {0.22f, 0.04f}, {0.07f, 0.1f}, true},
    {whiteColour, {0.2f, 0}, {0.025f, 0.03f}, true},
    {cheekColour, {0.36f, 0.2f}, {0.08f, 0.05f}, true},
    {inkColour, {0, 0.22f}, {0.07f, 0.03f}},
};
constexpr HeadPart bearHead[] = {
    {0xa8765a, {0.42f, -0.4f}, {0.18f, 0.18f}, true},
    {0xf0c9a0, {0.42f, -0.39f}, {0.1f, 0.1f}, true},
    {0xb5835f, {0, 0.04f}, {0.6f, 0.54f}},
    {0xf6dcb8, {0, 0.24f}, {0.28f, 0.22f}},
    {inkColour, {0.27f, 0}, {0.055f, 0.07f}, true},
    {inkColour, {0, 0.15f}, {0.1f, 0.065f}},
    {cheekColour, {0.42f, 0.16f}, {0.09f, 0.055f}, true},
    {inkColour, {0, 0.29f}, {0.06f, 0.02f}},
};
constexpr HeadPart pigHead[] = {
    {0xf58fae, {0.4f, -0.38f}, {0.17f, 0.2f}, true, 40, 1.5f},
    {0xfbb0c6, {0, 0.04f}, {0.6f, 0.52f}},
    {0xf58fae, {0, 0.18f}, {0.21f, 0.15f}},
    {0xb04e72, {0.075f, 0.18f}, {0.035f, 0.055f}, true},
    {inkColour, {0.29f, -0.02f}, {0.055f, 0.075f}, true},
    {0xf77f9c, {0.42f, 0.18f}, {0.08f, 0.05f}, true},
};
constexpr HeadPart catHead[] = {
    {0x8f86c9, {0.36f, -0.36f}, {0.2f, 0.3f}, true, 18, 1.35f},
    {0xf7b3c6, {0.36f, -0.35f}, {0.1f, 0.17f}, true, 18, 1.35f},
    {0xa59cdc, {0, 0.08f}, {0.6f, 0.48f}},
    {0xe9e4fb, {0.1f, 0.26f}, {0.15f, 0.12f}, true},
    {0x8f86c9, {0, -0.28f}, {0.035f, 0.1f}},
    {0x8f86c9, {0.13f, -0.26f}, {0.03f, 0.08f}, true},
    {0xffe27a, {0.27f, 0.04f}, {0.1f, 0.1f}, true},
    {inkColour, {0.27f, 0.04f}, {0.035f, 0.085f}, true},
    {0xee7f9c, {0, 0.19f}, {0.05f, 0.035f}},
};
constexpr HeadPart henHead[] = {
    {0xee5f68, {0, -0.52f}, {0.12f, 0.17f}},
    {0xee5f68, {0.16f, -0.46f}, {0.1f, 0.13f}, true, 20},
    {0xfff6e4, {0, 0.06f}, {0.54f, 0.52f}},
    {0xee5f68, {0, 0.36f}, {0.09f, 0.13f}},
    {0xffae42, {0, 0.17f}, {0.13f, 0.11f}, false, 0, 1.5f},
    {inkColour, {0.24f, 0.02f}, {0.055f, 0.075f}, true},
    {cheekColour, {0.36f, 0.18f}, {0.09f, 0.055f}, true},
};
constexpr HeadPart dragonHead[] = {
    {0xffd166, {0.27f, -0.52f}, {0.09f, 0.26f}, true, 22, 1.4f},
    {0x3fae9f, {0.56f, -0.14f}, {0.2f, 0.13f}, true, -24, 1.4f},
    {0x56c4b2, {0, -0.02f}, {0.52f, 0.46f}},
    {0x8fe0cc, {0, 0.26f}, {0.42f, 0.26f}},
    {inkColour, {0.25f, -0.04f}, {0.06f, 0.085f}, true},
    {whiteColour, {0.23f, -0.07f}, {0.022f, 0.028f}, true},
    {0x2f8a80, {0.12f, 0.18f}, {0.03f, 0.035f}, true},
    {cheekColour, {0.4f, 0.14f}, {0.08f, 0.05f}, true},
    {0x2f8a80, {0, 0.33f}, {0.13f, 0.022f}},
};
constexpr std::span<const HeadPart> heads[] = {foxHead,     rabbitHead, unicornHead, ghostHead,
                                               penguinHead, whaleHead,  beeHead,     bearHead,
                                               pigHead,     catHead,    henHead,     dragonHead};

constexpr int backgroundColours[] = {0xbfe6f7, 0xffd9c7, 0xd9d2fb, 0xc9efd6, 0xffe9ae, 0xffd0df};

vec3 ToColour(int hex) { return vec3(hex >> 16, hex >> 8 & 255, hex & 255) / 255.0f; }

// Returns the distance to the edge of a shape. It is negative inside, and only accurate near the
// edge. `position` is relative to the shape's centre and rotation.
float DistanceToShape(const HeadPart& shape, vec2 position) {
    const float power = shape.cornerRoundness;
    const vec2 relative = glm::abs(position) / shape.halfSize;
    const vec2 gradient = power == 2 ? relative : glm::pow(relative, vec2(power - 1));
    const float sum = glm::dot(relative, gradient);
    const float radius = power == 2 ? glm::sqrt(sum) : glm::pow(sum, 1 / power);
    const float slope = glm::length(gradient / shape.halfSize) * radius / glm::max(sum, 1e-6f);
    const float corner = power > 2 ? 1.2f : 1;
    const float minDistance =
        glm::length(position) - corner * glm::max(shape.halfSize.x, shape.halfSize.y);
    return glm::max((radius - 1) / glm::max(slope, 1e-6f), minDistance);
}

glm::mat2 RotationMatrix(float degrees) {
    const float angle = glm::radians(degrees);
    return {glm::cos(angle), glm::sin(angle), -glm::sin(angle), glm::cos(angle)};
}

class Portrait {
public:
    Portrait(std::span<const HeadPart> head, vec3 background, RandomSource& random) {
        const auto randomAround = [&](float middle, float spread) {
            return middle + spread * (static_cast<float>(RandomBelow(1001, random)) / 500 - 1);
        };
        pixelsPerUnit = randomAround(1, 0.05f) * photoSize / 2;
        headCentre = vec2(randomAround(0.5f, 0.03f), 0.57f) * float(photoSize);
        headRotation = RotationMatrix(randomAround(0, 9));
        for (int y = 0; y < photoSize; ++y)
            for (int x = 0; x < photoSize; ++x)
                colours.push_back(glm::mix(vec3(1), background,
                                           0.3f + 0.5f * static_cast<float>(x + y) / photoSize));
        DrawStickerBorder(head);
        for (const HeadPart& shape : head)
            ForEachPixelNear(shape, 0, [&](int pixel, float distance) {
                BlendPixel(pixel, ToColour(shape.colour), distance);
            });
    }

    std::string Jpeg() const {
        RgbImage photo{photoSize, photoSize, {}};
        for (const vec3& colour : colours)
            for (int i = 0; i < 3; ++i)
                photo.rgb.push_back(static_cast<unsigned char>(255 * colour[i]));
        return EncodeJpeg(photo);
    }

private:
    // Draws a white border around the whole head and a soft shadow below it, like a sticker.
    void DrawStickerBorder(std::span<const HeadPart> head) {
        constexpr float borderWidth = 0.06f, shadowWidth = 0.2f;
        constexpr int shadowOffset = 10;  // pixels by which the shadow is lower than the head
        std::vector<float> distances(colours.size(), shadowWidth);
        for (const HeadPart& shape : head)
            ForEachPixelNear(shape, shadowWidth, [&](int pixel, float distance) {
                distances[pixel] = glm::min(distances[pixel], distance);
            });
        for (int pixel = shadowOffset * photoSize; pixel < photoSize * photoSize; ++pixel)
            colours[pixel] *=
                0.78f + 0.22f * glm::smoothstep(0.0f, shadowWidth,
                                                distances[pixel - shadowOffset * photoSize]);
        for (int pixel = 0; pixel < photoSize * photoSize; ++pixel)
            BlendPixel(pixel, vec3(1), distances[pixel] - borderWidth);
    }

    void BlendPixel(int pixel, vec3 colour, float distance) {
        const float coverage = glm::clamp(0.5f - distance * pixelsPerUnit, 0.0f, 1.0f);
        colours[pixel] = glm::mix(colours[pixel], colour, coverage);
    }

    // Calls visit(pixel, distance) for all pixels up to `maxDistance` away from the shape, and for
    // some farther ones.
    void ForEachPixelNear(const HeadPart& shape, float maxDistance, auto visit) const {
        for (const float mirror : {1.0f, -1.0f}) {
            if (mirror < 0 && !shape.isMirrored) break;
            const vec2 centre =
                headCentre +
                pixelsPerUnit * (headRotation * vec2(mirror * shape.centre.x, shape.centre.y));
            const glm::mat2 toShape =
                transpose(headRotation * RotationMatrix(mirror * shape.rotation)) / pixelsPerUnit;
            const float maxPixels =
                pixelsPerUnit *
                    (maxDistance + 1.2f * glm::max(shape.halfSize.x, shape.halfSize.y)) +
                1;
            const glm::ivec2 minPixel = glm::max(glm::ivec2(centre - maxPixels), 0);
            const glm::ivec2 maxPixel = glm::min(glm::ivec2(centre + maxPixels), photoSize - 1);
            for (int y = minPixel.y; y <= maxPixel.y; ++y)
                for (int x = minPixel.x; x <= maxPixel.x; ++x)
                    visit(y * photoSize + x,
                          DistanceToShape(shape, toShape * (vec2(x, y) - centre)));
        }
    }

    std::vector<vec3> colours;  // one for each pixel
    float pixelsPerUnit;        // pixels for a length of 1 in the coordinates of the shapes
    vec2 headCentre;            // in pixels
    glm::mat2 headRotation;
};

}  // namespace

std::string PaintRandomPhoto(RandomSource& random) {
    const std::span<const HeadPart> head = heads[RandomBelow(std::size(heads), random)];
    const int background = backgroundColours[RandomBelow(std::size(backgroundColours), random)];
    return Portrait(head, ToColour(background), random).Jpeg();
}

std::string PaintBannedPhoto() {
    constexpr vec3 backgroundColour(0.89f, 0.91f, 0.95f), signColour(0.66f, 0.7f, 0.78f);
    constexpr float radius = 0.2f, lineWidth = 0.035f;
    RgbImage picture{photoSize, photoSize, std::vector<unsigned char>(3 * photoSize * photoSize)};
    auto output = picture.rgb.begin();
    for (int y = 0; y < photoSize; ++y)
        for (int x = 0; x < photoSize; ++x) {
            const vec2 position = vec2(x, y) / float(photoSize) - 0.5f;
            const float distanceToRing = std::abs(glm::length(position) - radius);
            const bool isInside = glm::length(position) < radius;
            const float distanceToBar =
                isInside ? std::abs(position.x - position.y) / std::sqrt(2.0f) : 1;
            const float distance = std::min(distanceToRing, distanceToBar) - lineWidth / 2;
            const vec3 colour =
                glm::mix(signColour, backgroundColour, glm::smoothstep(0.0f, 0.01f, distance));
            for (int i = 0; i < 3; ++i) *output++ = static_cast<unsigned char>(255 * colour[i]);
        }
    return EncodeJpeg(picture);
}
