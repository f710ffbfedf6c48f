#pragma once
#include <string>

#include "engine/core/App.h"

// The players' chat group in another app. The game server provides the link to it.
class CommunityGroup : public WeakRefTarget {
public:
    explicit CommunityGroup(App& app) : app(app) {}

    void FetchChatGroupLink();
    bool HasChatGroupLink() const { return !chatGroupLink.empty(); }
    void Open() const;

private:
    Task<> FetchChatGroupLinkAsync();

    App& app;
    std::string chatGroupLink;
};
