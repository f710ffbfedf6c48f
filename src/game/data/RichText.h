#pragma once
#include <string>

// Pieces of text with icons and links in them.

// An icon of the attributes: k1 to k10 are theirs, k11 an ability's, k12 leads to more about it.
inline std::string AttributeIcon(int number) {
    return "<sprite=\"attribute\" name=\"k" + std::to_string(number) + "\">";
}

// An icon that does something when it is tapped.
inline std::string AttributeLink(const std::string& command, int icon) {
    return "<link=\"" + command + "\">" + AttributeIcon(icon) + "</link>";
}

inline std::string SetTextSparkle(const std::string& content) {
    return "<rainb f=0.2>" + content + R"(<sprite="attribute" name="k13"></rainb>)";
}
