#pragma once

class App;

// Provides a client with the services Mixer, Audio and Music, with the player's saved settings.
// Needs the services AssetGroups and Storage. If there is a Window, sound effects pause while it is
// hidden.
void ProvideSoundServices(App& app);
