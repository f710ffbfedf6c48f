#pragma once
#include "engine/screen/canvas/ScrollView.h"
#include "game/store/Prices.h"

// The store's page: a card for each kind of offer, one below the other.
class Store : public Component {
public:
    explicit Store(Object& page);

    void ScrollToTop() { ScrollTo(TypeStore::PROMO); }
    void ScrollToStarChests() { ScrollTo(TypeStore::STARDREAM); }
    void ScrollToMoonChest() { ScrollTo(TypeStore::MOONDREAM); }
    void ScrollToBottom() { ScrollTo(TypeStore::GEMCASE); }

private:
    void ScrollTo(TypeStore section);

    ScrollView& scroll;
};
