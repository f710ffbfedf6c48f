#pragma once
#include "game/ui/view/Alert.h"

// An alert about a thing: what it adds in two columns, names and values, and its story below. The
// names are the alert's `stringContent`. Both columns have as many lines.
class AlertDetails : public Alert {
public:
    using Alert::Alert;

    std::string textContentValue;
    std::string textContentChange;                         // beside the values; may be empty
    std::string textStory;                                 // "0" or nothing: none
    std::function<void(const std::string&)> OnGemCommand;  // a tap in the row of gems

protected:
    struct Columns {
        float x;  // from both sides of the card; all in units
        float names, values;
        float top, line, spacing;
        float indent = 0;  // of the names
    };
    int ShowColumns(const Columns& columns);           // returns how many lines there are
    float SetStory(const std::string& text, float y);  // returns where it ends

private:
    Label* contentValue = nullptr;
    Label* contentChange = nullptr;
    Label* story = nullptr;
};
