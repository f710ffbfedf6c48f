#pragma once
#include <string>

class App;
class Rect;
struct TreasureMeta;

// The contents of a treasure's card. The text has at most two lines.
struct TreasureCardContent {
    std::string imageName;
    int quality = 0;  // tier of the treasure; decides the colour
    std::string tag;  // tier of the treasure, as text
    std::string title;
    std::string content;
};
TreasureCardContent GetCardContent(const TreasureMeta& treasure);
// the card must have a size of 39 x 10 layout units
void ShowTreasure(Rect& card, const TreasureCardContent& cardContent);

void ShowTreasureDescription(App& app, const TreasureMeta& treasure);
