#pragma once

class App;

// Provides a client with the services AudioMixer, Audio and Music, with the player's saved
// settings. Needs the services AssetGroups and Storage.
void ProvideSoundServices(App& app);
