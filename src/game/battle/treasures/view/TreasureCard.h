#pragma once

class Rect;
struct TreasureMeta;

// What a treasure is, in two lines at most: on the card of a list, 39 by 10 units.
void ShowTreasure(Rect& card, const TreasureMeta& treasure);

// All about it.
void ExplainTreasure(class App& app, const TreasureMeta& treasure);
