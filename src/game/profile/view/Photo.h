#pragma once

class App;

// Opens the companion's first profile photo during a battle, with a button to like the companion if
// they are not friends yet.
void ShowPhotoOfCompanion(App& app);
