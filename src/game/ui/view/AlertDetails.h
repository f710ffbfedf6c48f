#pragma once
#include "game/ui/view/Alert.h"

// Shows a column with the names of the item's attributes, a column with their values, and the
// item's story below. The names are in `stringContent`. Names and values must have the same number
// of lines.
class AlertDetails : public Alert {  // an alert that describes an item
public:
    using Alert::Alert;

    std::string textContentValue;  // values of the attributes, one per line
    // For each value, how much better or worse it is than the value of the equipped item. May be
    // empty.
    std::string attributeChangesText;
    std::string textStory;  // the item's story; empty or "0" if there is none
    // The argument is the link, which shows or changes one of the item's gems.
    std::function<void(const std::string&)> OnGemCommand;  // called when a gem's link is tapped

protected:
    struct AttributeColumnLayout {  // where the card shows the item's attributes
        // All values are in layout units.
        float x;  // space between the columns and the card's left and right edges
        float namesColumnWidth, valuesColumnWidth;
        float top;   // of the first line
        float line;  // height of a line
        float lineSpacing;
        float namesColumnIndent = 0;  // additional indent of the names
    };
    int ShowAttributeColumns(const AttributeColumnLayout& columns);  // returns the number of lines
    // Shows the story at `y` and returns the position below it, in layout units.
    float SetStory(const std::string& text, float y);

private:
    Label* contentValue = nullptr;  // column with the values of the attributes
    Label* attributeChangesLabel = nullptr;
    Label* story = nullptr;
};
