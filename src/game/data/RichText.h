#pragma once
#include <string>

// Functions that return markup for labels.

// Returns the markup of an icon. Among others, there are the icons 1 to 10 for the attributes with
// these numbers, 11 for all other attributes and abilities, and 12 for a link to an explanation.
inline std::string AttributeIcon(int number) {
    return "<sprite=\"attribute\" name=\"k" + std::to_string(number) + "\">";
}

// Returns the markup of an icon that executes a command when it is tapped.
inline std::string AttributeLink(const std::string& command, int icon) {
    return "<link=\"" + command + "\">" + AttributeIcon(icon) + "</link>";
}

inline std::string SetTextSparkle(const std::string& content) {
    return "<rainb f=0.2>" + content + R"(<sprite="attribute" name="k13"></rainb>)";
}
