#pragma once
#include <string>

class App;
class Rect;
struct TreasureMeta;

// What stands on a card, in two lines at most.
struct TreasureCardContent {
    std::string picture;
    int quality = 0;
    std::string tag, title, content;
};
TreasureCardContent GetCardContent(const TreasureMeta& treasure);
void ShowTreasure(Rect& card, const TreasureCardContent& face);  // the card has 39 by 10 units

// All about it.
void ExplainTreasure(App& app, const TreasureMeta& treasure);
