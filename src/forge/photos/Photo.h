#pragma once
#include <filesystem>
#include <glm/glm.hpp>
#include <vector>

// A picture in the making: colours multiplied by their alpha, the highest row first.
struct Photo {
    glm::ivec2 size;
    std::vector<glm::u8vec4> pixels;
};

Photo Halve(const Photo& photo);

// Makes it one of the stickers that the interface is full of: a white edge around it, of so many
// pixels, and a soft shadow below.
void AddStickerEdge(Photo& photo, float edge);

void SavePng(const Photo& photo, const std::filesystem::path& file);  // throws ContentError
