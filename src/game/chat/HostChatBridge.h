#pragma once

class App;

// Forwards the chat messages of a host app to ImClient. Some host apps run the chat themselves;
// their messages have the same meaning as those of the game server.
void BridgeHostChat(App& app);  // the app needs Platform and ImClient
