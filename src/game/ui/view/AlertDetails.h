#pragma once
#include "game/ui/view/Alert.h"

// An alert that describes an item: a column with the names of its attributes, a column with their
// values, and the item's story below. The names are in `stringContent`. Names and values must have
// the same number of lines.
class AlertDetails : public Alert {
public:
    using Alert::Alert;

    std::string textContentValue;  // values of the attributes, one per line
    // For each value, how much better or worse it is than the value of the equipped item. May be
    // empty.
    std::string attributeChangesText;
    std::string textStory;  // the item's story; empty or "0" if there is none
    // Called when the player taps a link about the item's gems. The argument is the link.
    std::function<void(const std::string&)> OnGemCommand;

protected:
    // Where the card shows the item's attributes, in layout units.
    struct AttributeColumnLayout {
        float x;  // space between the columns and the card's left and right edges
        float namesColumnWidth, valuesColumnWidth;
        float top;   // distance of the first line from the top of the card
        float line;  // height of a line
        float lineSpacing;
        float namesColumnIndent = 0;
    };
    int ShowAttributeColumns(const AttributeColumnLayout& columns);  // returns the number of lines
    // Shows the story at `y` and returns the position below it, in layout units.
    float SetStory(const std::string& text, float y);

private:
    Label* contentValue = nullptr;
    Label* attributeChangesLabel = nullptr;
    Label* story = nullptr;
};
