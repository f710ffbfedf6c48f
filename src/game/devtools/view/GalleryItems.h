#pragma once
#include <span>

class App;

struct GalleryItem {         // a sample screen in the developers' gallery of the user interface
    const char* name;        // name of the sample screen
    void (*open)(App& app);  // opens the sample screen
};
std::span<const GalleryItem> GetGalleryItems();
