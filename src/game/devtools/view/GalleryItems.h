#pragma once
#include <span>

class App;

struct GalleryItem {
    const char* name;
    void (*open)(App& app);  // shows the item
};
std::span<const GalleryItem> GetGalleryItems();
