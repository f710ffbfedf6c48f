#pragma once
#include <span>

class App;

struct GalleryItem {  // a sample screen in the developers' gallery of the user interface
    const char* name;
    void (*open)(App& app);
};
std::span<const GalleryItem> GetGalleryItems();
