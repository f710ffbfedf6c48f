#pragma once
#include "game/ui/view/UiKit.h"

class Home;

// Over home's pages: the player's dust, and the ways to settings and more.
class HomeStatus : public Component {
public:
    HomeStatus(Object& object, const Home& home);

    void UpdateStatus();             // after the player's dust has changed
    void SetStarNumber(int number);  // while it counts up
    const Rect& StarIcon() const { return star.icon; }

private:
    struct Counter {
        Rect& icon;
        Label& number;
    };
    Counter AddCounter(const char* name, const char* picture, void (*explain)(App& app));
    void AddButton(const char* name, const char* picture, float x, float pivot,
                   void (*open)(App& app));
    void SetStarAndMoon();

    const UiKit& ui;
    const Home& home;
    Rect& rect;
    const Counter star, moon;
};
