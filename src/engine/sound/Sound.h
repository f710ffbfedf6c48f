#pragma once

class App;

// Provides a client with the services AudioMixer, Audio and Music, with the player's saved
// settings. Needs the services AssetGroups and Storage. While the Window, if there is one, is
// hidden, Audio only plays effects from the sound sources of objects. Music continues.
void ProvideSoundServices(App& app);
