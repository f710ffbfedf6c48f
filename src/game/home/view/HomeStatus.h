#pragma once
#include "game/ui/view/UiKit.h"

class Home;

// The bar above the pages of the main scene. It shows how much star dust and moon dust the player
// has, and the buttons for settings and for more screens.
class HomeStatus : public Component {
public:
    HomeStatus(Object& object, const Home& home);

    void UpdateStatus();             // updates the shown amounts of star dust and moon dust
    void SetStarNumber(int number);  // shows this amount of star dust while it counts up
    const Rect& GetStarDustIcon() const { return star.icon; }

private:
    struct CurrencyCounter {
        Rect& icon;     // picture of star dust or moon dust
        Label& number;  // how much of it the player has
    };
    CurrencyCounter AddCurrencyCounter(const char* name, const char* picture,
                                       void (*onClick)(App& app));
    void AddButton(const char* name, const char* picture, float x, float pivot,
                   void (*open)(App& app));
    void SetStarAndMoon();  // shows the player's star dust and moon dust

    const UiKit& ui;
    const Home& home;
    Rect& rect;
    const CurrencyCounter star, moon;  // star dust and moon dust, the two currencies
};
