#pragma once

class App;

// Shows the companion's first profile photo during a battle, or their figure if they have none.
// There is a button to like the companion if they are not friends yet.
void ShowPhotoOfCompanion(App& app);
