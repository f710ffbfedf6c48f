#pragma once
#include <span>

class App;

struct GalleryItem {
    const char* name;
    void (*open)(App& app);
};
std::span<const GalleryItem> GetGalleryItems();
