#pragma once
#include "game/ui/view/UiKit.h"

class Home;

// The bar above the pages of the main scene. It shows how much star dust and moon dust the player
// has, and the buttons for settings and for more screens.
class HomeStatus : public Component {
public:
    HomeStatus(Object& object, const Home& home);

    void UpdateStatus();             // call it after these amounts have changed
    void SetStarNumber(int number);  // shows this number while an animation counts up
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
