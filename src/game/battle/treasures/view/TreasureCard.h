#pragma once
#include <string>

class App;
class Rect;
struct TreasureMeta;

// The contents of a treasure's card. The text has at most two lines.
struct TreasureCardContent {
    std::string picture;
    int quality = 0;
    std::string tag, title, content;
};
TreasureCardContent GetCardContent(const TreasureMeta& treasure);
// the card must have a size of 39 x 10 layout units
void ShowTreasure(Rect& card, const TreasureCardContent& cardContent);

// Shows a popup with the treasure's full description.
void ExplainTreasure(App& app, const TreasureMeta& treasure);
