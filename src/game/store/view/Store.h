#pragma once
#include "engine/screen/canvas/ScrollView.h"
#include "game/store/Prices.h"

// The store's page: a card for each kind of offer, one below the other.
class Store : public Component {
public:
    explicit Store(Object& page);

    void ScrollToTop() { ScrollToSection(TypeStore::PROMO); }
    void ScrollToStarChests() { ScrollToSection(TypeStore::STARDREAM); }
    void ScrollToMoonChest() { ScrollToSection(TypeStore::MOONDREAM); }
    void ScrollToBottom() { ScrollToSection(TypeStore::GEMCASE); }

private:
    void ScrollToSection(TypeStore section);

    ScrollView& scroll;
};
