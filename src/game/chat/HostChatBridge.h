#pragma once

class App;

// Forwards chat messages from the host app, in which the game runs on phones, to ImClient. Some
// host apps run the chat themselves. Their messages have the same meaning as those of the game
// server.
void ConnectHostAppToChat(App& app);  // the app needs Platform and ImClient
