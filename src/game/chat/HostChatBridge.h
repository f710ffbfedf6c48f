#pragma once

class App;

// On phones the game runs inside a host app. Some host apps run the chat themselves, in place of
// the game server. This function forwards their notifications, such as new chat messages, to
// ImClient. `app` must already contain ImClient and Platform, the connection to the host app.
void ConnectHostAppToChat(App& app);
