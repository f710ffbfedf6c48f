#pragma once

#include "game/start/view/ClientServices.h"

// In place of the game, shows every piece of the interface with samples in it, for designers and
// driven tests. The items stand in GalleryItems.cpp: a new piece adds a line there.
void StartGallery(App& app, const ClientOptions& options);
