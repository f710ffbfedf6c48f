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
    glm::ivec2 size{0};   // pixels
    glm::vec2 offset{0};  // glyphs only: from the pen position to the top left corner
    std::vector<std::uint32_t> pixels;

    Bitmap() = default;
    explicit Bitmap(glm::ivec2 size) : size(size), pixels(std::size_t(size.x) * size.y) {}
};

// The part of a texture that contains an image.
struct TextureRegion {
    unsigned texture = 0;  // OpenGL's number for the texture
    Box uv;                // texture coordinates; min is the top left corner
    glm::vec2 size{0};     // size of the image in pixels
    glm::vec2 offset{0};   // glyphs only: from the pen position to the top left corner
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
    TextureRegion GetWhiteRegion() const { return whiteRegion; }  // for shapes without an image
    int GetSideLength() const { return sideLength; }              // in pixels

    void UploadNewImages();  // copies new images to the graphics card; call it before drawing

    // Called before the atlas is cleared, so that triangles that still use its old content can be
    // drawn.
    std::function<void()> beforeClearingAtlas;
    int atlasClearCount = 0;

private:
    struct AtlasShelf {  // a row of images in the atlas; all values are in pixels
        int shelfTop;
        int height;
        int usedWidth;  // part of the width that images already occupy
    };
    struct PendingUpload {  // an image that is not on the graphics card yet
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
