#pragma once
#include <string>

#include "engine/core/App.h"

// The players' chat group in another app. The game server provides the link to it. Without a link,
// no screen shows a button for the group.
class CommunityGroup : public WeakRefTarget {
public:
    explicit CommunityGroup(App& app) : app(app) {}  // a service of the app, for the chat group

    void FetchChatGroupLink();  // from the game server
    bool HasChatGroupLink() const { return !chatGroupLink.empty(); }
    void Open() const;  // opens the players' chat group in another app

private:
    Task<> FetchChatGroupLinkAsync();

    App& app;
    std::string chatGroupLink;
};
