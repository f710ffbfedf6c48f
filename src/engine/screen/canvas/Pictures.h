#pragma once
#include <list>
#include <map>
#include <string>
#include <string_view>

#include "engine/core/Archive.h"
#include "engine/core/WeakRef.h"
#include "engine/screen/canvas/TextureAtlas.h"

class AssetGroups;
class Logger;

// The images of the open asset groups. An image is found by its name, such as "star" or
// "attribute/k19", in whichever group contains it.
class Pictures : public WeakRefTarget {
public:
    Pictures(AssetGroups& assets, const Logger& log, TextureAtlas& atlas);

    // Returns whether an image can be drawn in this frame. Decoding many new images at once would
    // stall the game, so only some are decoded in each frame. Browsers may still be downloading it.
    bool IsReadyToDraw(const std::string& name);

    // Returns the image, reduced to the size in which it is shown, so that it looks sharp. If that
    // size is large, returns the image in its own size instead. It then has a texture of its own,
    // which is deleted when the image has not been shown for a while.
    TextureRegion Get(const std::string& name, glm::vec2 shownSize);
    // The image's own size in pixels; zero if there is no such image.
    glm::ivec2 GetImageSize(const std::string& name);
    // Returns whether an image is stretched in nine parts, so that its corners keep their size.
    bool IsNinePatch(const std::string& name);

    // Adds an image that is not in an asset group, such as a player's photo.
    void Add(const std::string& name, Bitmap bitmap);
    void Remove(const std::string& name);

    void DeleteUnusedTextures();  // call it after each frame

private:
    struct PictureInfo {
        std::uint32_t id = 0;
        std::string assetName;  // empty if the image was added with Add or is missing
        glm::ivec2 size{0};
        Bitmap addedBitmap;  // only if the image was added with Add
    };
    struct DecodedPicture {
        std::uint32_t id;
        Bitmap bitmap;
    };
    struct LargeTexture {  // the texture of an image that is too large for the atlas
        GlTexture texture;
        bool hasMipmaps = false;
        int framesSinceShown = 0;
    };

    bool IsDownloaded(const std::string& name) const;
    const PictureInfo& GetPictureInfo(const std::string& name);
    const Bitmap& GetBitmap(const PictureInfo& info);
    TextureRegion GetLargeTexture(const PictureInfo& info, float shownWidth);

    AssetGroups& assets;
    const Logger& log;
    TextureAtlas& atlas;
    std::map<std::string, PictureInfo, std::less<>> pictureInfos;
    std::map<std::uint32_t, LargeTexture> largeTextures;  // key: the image's id
    std::list<DecodedPicture> recentlyDecodedPictures;    // the most recently used one first
    std::uint32_t lastId = 0;
    int decodedPixelCount = 0;  // of new images in this frame
};

constexpr std::size_t anyPixelCount = 1 << 30;

// Decodes an image file, such as a PNG or JPEG. Returns an empty bitmap if the file is invalid. If
// `minSide` is not 0, a large JPEG is decoded at a reduced size, whose shorter side has at least
// `minSide` pixels. Set `maxPixels` for files from the network: larger images are then rejected,
// and so are formats other than PNG and JPEG.
Bitmap DecodePicture(ByteView file, int minSide = 0, std::size_t maxPixels = anyPixelCount);
std::string EncodeJpeg(const Bitmap& bitmap);
Bitmap ShrinkBitmap(const Bitmap& source, glm::ivec2 size);
