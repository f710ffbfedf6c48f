#pragma once

class App;

// Some host apps run the chat themselves, and tell of it in their own messages: each has the
// meaning of what the game server says elsewhere.
void BridgeHostChat(App& app);  // which has its Platform and ImClient
