#pragma once

#include "game/start/view/ClientServices.h"

// Starts a gallery of elements of the user interface with sample data, instead of the game. To add
// an element, add a line to GalleryItems.cpp.
void StartUIGallery(App& app, const ClientOptions& options);
