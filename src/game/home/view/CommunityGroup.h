#pragma once
#include <string>

#include "engine/core/App.h"

// The players' own group, outside the game. The game server knows the link to it; where there is
// none, no page offers what leads there. A service of the app.
class CommunityGroup : public WeakRefTarget {
public:
    explicit CommunityGroup(App& app) : app(app) {}

    void FetchLink();  // as home opens
    bool Exists() const { return !link.empty(); }
    void Open() const;

private:
    Task<> AskLink();

    App& app;
    std::string link;
};
