#pragma once

class App;

// The companion's first photo, which players find in a chest of the dream. They can like each other
// by it.
void ShowPhotoOfCompanion(App& app);
