#pragma once

class App;

// During a battle, players can find a chest that shows their companion's first profile photo. Opens
// this photo, with a button to like the companion if they are not friends yet.
void ShowPhotoOfCompanion(App& app);
