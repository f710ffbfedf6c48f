#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

// The contents of content/pictures/pictures.txt, which describes the drawn pictures of the
// interface. Lengths are in layout units: a phone's screen is 46.95 units wide.

// Colours for filling shapes (a gradient from light to dark) and for their outline.
struct ColourShades {
    std::string lightShade, darkShade, outlineShade;  // colours such as "#64809f"
};

struct PictureLayer {
    // The name of an icon or of a shape from the file, "box", "oval", "@NAME" for another picture,
    // or SVG code.
    std::string layerContent;
    std::string colour;  // name of the colour; empty if the layer shows another picture or SVG code
    // x and y of the centre, width, height, corner radius, as far as given
    std::vector<float> layerNumbers;
    std::map<std::string, float> layerOptions;  // by name, such as "turn"

    float GetLayerOption(const std::string& name, float defaultValue) const;
};

struct PictureDefinition {
    float width = 0, height = 0;
    std::string assetGroup;  // group of assets with which the game loads the picture
    bool isOnlyUsedInPictures = false;
    bool isNinePatch = false;        // stretched in nine parts, so that its corners keep their size
    bool hasHalfResolution = false;  // a soft background, for which half the resolution is enough
    bool hasWhiteEdge = false, hasShadow = false;
    std::vector<PictureLayer> layers;
};

struct PictureShape {
    std::string path;       // SVG path in a square of 100 x 100 units
    float strokeWidth = 0;  // width of the line along the path; 0 fills the path instead
};

struct PictureRecipe {
    std::map<std::string, ColourShades> colours;
    std::map<std::string, PictureShape> shapes;
    std::map<std::string, std::string> pictureAliases;  // names of pictures by their aliases
    std::map<std::string, PictureDefinition> pictures;
};

PictureRecipe ReadPictureRecipe(const std::filesystem::path& file);  // throws ContentError
