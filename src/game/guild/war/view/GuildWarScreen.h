#pragma once

class App;

// Asks for the war that the player's guild is in, and opens its screen. Tells why there is none.
void OpenGuildWar(App& app);
