#pragma once
#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "engine/screen/Gl.h"
#include "engine/screen/canvas/Geometry.h"

// An image in memory. Pixels are RGBA, colours are multiplied by alpha, and the top row comes
// first.
struct Bitmap {
    glm::ivec2 size{0};
    glm::vec2 offset{0};  // glyphs only: from the pen position to the top left corner
    std::vector<std::uint32_t> pixels;

    Bitmap() = default;
    explicit Bitmap(glm::ivec2 size) : size(size), pixels(std::size_t(size.x) * size.y) {}
};

// The part of a texture that contains an image.
struct TextureRegion {
    unsigned texture = 0;
    Box uv;  // texture coordinates; min is the top left corner
    glm::vec2 size{0}, offset{0};
};

// One texture for all glyphs and small images, so that a whole screen needs only a few draw calls.
// An image is added when it is first drawn. When the atlas is full, it is cleared, and only images
// that are still drawn are added again. If this happens too often, the atlas gets a larger texture.
class TextureAtlas {
public:
    explicit TextureAtlas(int sideLength);

    template <class Make>
    TextureRegion GetOrAddImage(std::uint64_t key, Make createBitmap) {
        const auto found = textureRegionsByKey.find(key);
        return found != textureRegionsByKey.end() ? found->second : AddImage(key, createBitmap());
    }
    // A plain white region, for shapes without an image.
    TextureRegion GetWhiteRegion() const { return whiteRegion; }
    int GetSideLength() const { return sideLength; }

    void UploadNewImages();  // copies new images to the graphics card; call it before drawing

    // Called before the atlas is cleared, so that triangles that still use its old content can be
    // drawn.
    std::function<void()> beforeClearingAtlas;
    int atlasClearCount = 0;

private:
    struct AtlasShelf {
        int shelfTop, height, usedWidth;
    };
    struct PendingUpload {
        glm::ivec2 position;
        Bitmap bitmap;
    };

    TextureRegion AddImage(std::uint64_t key, const Bitmap& bitmap);
    bool AllocateSpace(glm::ivec2 size, glm::ivec2& position);
    void Clear();

    int sideLength;
    GlTexture texture;
    TextureRegion whiteRegion;
    int nextShelfTop = 0;
    int uploadsSinceClear = 0;
    std::vector<AtlasShelf> shelves;
    std::vector<PendingUpload> pendingUploads;
    std::unordered_map<std::uint64_t, TextureRegion> textureRegionsByKey;
};
