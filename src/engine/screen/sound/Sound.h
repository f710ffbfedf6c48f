#pragma once

class App;

// Gives a client its sound: the services Mixer, Audio and Music, switched on and off as the player
// left them. Needs AssetGroups and Storage, and listens to the Window if there is one.
void ProvideSound(App& app);
