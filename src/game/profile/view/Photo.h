#pragma once

class App;

// Shows the companion's first photo, which players find in a chest during a dream. It has a button
// to like the companion.
void ShowPhotoOfCompanion(App& app);
