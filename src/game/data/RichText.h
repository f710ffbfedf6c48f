#pragma once
#include <string>

// Functions that return markup for labels.

// Icons between words. Each number N has a picture `attribute/kN` in content/pictures. The icons 1
// to 10 belong to the attributes with these numbers in AttrKey.
namespace TextIcon {
enum {
    Ability = 11,
    Explanation = 12,  // opens an explanation
    SeasonCard = 14,
    GemSlots,
    LockedGemSlot,
    EmptyGemSlot,
    Locked,
    Points = 19,  // in ranked duels or the guild war
    EquipmentScore = 20,
    FirstGem = 21,  // the icon of the gem with id 1
    EquipmentScoreGold = 29,
    Male,
    Female,
    Level,
    Contribution,  // to the player's guild
    GuildAttack = 35,
    GuildDefence,
    PlayerId,
    Starred,
};
}

// Returns the markup of an icon, see TextIcon.
inline std::string AttributeIcon(int number) {
    return "<sprite=\"attribute\" name=\"k" + std::to_string(number) + "\">";
}

// Returns the markup of an icon that can be tapped. `command` is what a tap executes, for example
// CommandUnlock, or a text that it shows.
inline std::string AttributeLink(const std::string& command, int icon) {
    return "<link=\"" + command + "\">" + AttributeIcon(icon) + "</link>";
}

inline std::string SetTextSparkle(const std::string& content) {
    return "<rainb f=0.2>" + content + R"(<sprite="attribute" name="k13"></rainb>)";
}
