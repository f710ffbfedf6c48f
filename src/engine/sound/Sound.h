#pragma once

class App;

// Provides a client with the services AudioMixer, Audio and Music, with the player's saved
// settings. Needs the services AssetGroups and Storage. If there is a Window, Audio is paused while
// it is hidden.
void ProvideSoundServices(App& app);
