#pragma once
#include "game/ui/view/UiKit.h"

class Home;

// The bar above the pages of the main scene. It shows how much star dust and moon dust the player
// has, and the buttons for settings and for more screens.
class HomeStatus : public Component {
public:
    HomeStatus(Object& object, const Home& home);

    void UpdateStatus();
    void SetStarNumber(int number);  // shows this amount of star dust until UpdateStatus is called
    const Rect& GetStarDustIcon() const { return star.icon; }

private:
    struct CurrencyCounter {
        Rect& icon;
        Label& number;
    };
    CurrencyCounter AddCurrencyCounter(const char* name, const char* picture,
                                       void (*onClick)(App& app));
    void AddButton(const char* name, const char* picture, float x, float pivot,
                   void (*open)(App& app));
    void SetStarAndMoon();

    const UiKit& ui;
    const Home& home;
    Rect& rect;
    const CurrencyCounter star, moon;
};
