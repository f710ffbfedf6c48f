#pragma once

class App;

// During a battle, players can find a chest that shows their companion's first profile photo. Opens
// this photo, with a button to like the companion.
void ShowPhotoOfCompanion(App& app);
