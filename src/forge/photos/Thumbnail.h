#pragma once
#include <filesystem>
#include <glm/glm.hpp>
#include <vector>

// A picture in the making: colours multiplied by their alpha, the highest row first.
struct Thumbnail {
    glm::ivec2 size;
    std::vector<glm::u8vec4> pixels;
};

Thumbnail Halve(const Thumbnail& photo);

// Makes it one of the stickers that the interface is full of: a white edge around it, of so many
// pixels, and a soft shadow below.
void AddStickerEdge(Thumbnail& photo, float edge);

void SavePng(const Thumbnail& photo, const std::filesystem::path& file);  // throws ContentError
