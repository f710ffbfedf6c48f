// Creates the tables of equipment: the attributes of all items at each level, their scores, the
// skills of suits, and gems.
#include <algorithm>
#include <array>
#include <cmath>

#include "forge/tables/TableWriter.h"

namespace {

// An attribute that an item can increase. Its value is multiplied by a factor that depends on the
// item's kind and on its themes, which are words in the item's line of the source file.
struct ItemAttribute {
    std::string_view name;
    int attributeKey;  // number of the attribute in the tables
    double baseValue;  // value at level 1 of an item with the lowest quality
    // Added to the attribute's multiplier if the item has the theme with the name of the attribute.
    double themeFactor = 1;
};
constexpr ItemAttribute attributes[] = {
    {"hp", 1, 100, 0.4}, {"attack", 2, 12, 0.4}, {"damage", 3, 2},   {"defence", 4, 6},
    {"haste", 5, 0.03},  {"critical", 6, 0.03},  {"wound", 7, 0.08}, {"pace", 8, 10},
    {"coins", 10, 3},    {"pet", 11, 0.05},
};
constexpr int rangeKey = 9;

// A theme, such as "heavy", that sets an attribute to a fixed value, whatever the quality and level
// of the item.
struct LevelIndependentBonus {
    std::string_view name;
    int attributeKey;
    double value;
};
constexpr LevelIndependentBonus levelIndependentBonuses[] = {{"heavy", 5, -0.1},
                                                             {"catcloud", 100, 1},
                                                             {"horse", 101, 1},
                                                             {"moon", 102, 1},
                                                             {"zero", 105, 1}};

struct AttributeFactor {  // how much an item increases an attribute
    std::string_view attribute;
    double attributeMultiplier;  // in multiples of ItemAttribute::baseValue
};

// A kind of equipment, with the attributes that all items of this kind increase.
struct EquipmentKind {
    std::string_view name;
    std::vector<AttributeFactor> attributeFactors;
};
const EquipmentKind kinds[] = {
    {"Head", {{"hp", 0.6}}},
    {"Top", {{"hp", 1}, {"defence", 0.6}}},
    {"Bottom", {{"hp", 0.6}, {"defence", 0.4}}},
    {"Weapon", {{"attack", 1}}},
    {"Jewelry", {{"attack", 0.4}}},
    {"Ring", {{"attack", 0.5}}},
    {"Pet", {{"attack", 0.5}, {"hp", 0.5}}},
    {"Mount", {{"hp", 0.8}}},
};

// Factors for an item's health, attack and score, by quality (1 to 4). Other attributes grow less
// with the quality.
constexpr double qualityFactors[] = {0, 1, 1.35, 1.8, 2.4};
constexpr int maxLevel = 30;

int GetFirstLevelOfQuality(int quality) { return 2 * quality - 1; }

double GetAttributeGrowthFactor(int quality, int level) {
    return qualityFactors[quality] * (1 + 0.25 * (level - 1));
}

template <class List>
auto FindRowByName(const List& list, std::string_view name) {
    auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.name == name; });
    return found == std::end(list) ? nullptr : &*found;
}

const ItemAttribute& FindAttribute(const TableSourceLine& line, std::size_t cell,
                                   std::string_view name) {
    if (const ItemAttribute* attribute = FindRowByName(attributes, name)) return *attribute;
    line.ThrowCellError(cell, "\"" + std::string(name) + "\" is not an attribute");
}

// Keys of attributes with the values that are added.
using AttributeValues = std::vector<std::pair<int, double>>;

void SetValue(AttributeValues& values, int attributeKey, double value) {
    auto found = std::ranges::find(values, attributeKey, &AttributeValues::value_type::first);
    if (found == values.end()) found = values.insert(found, {attributeKey, 0});
    found->second = value;
}

std::vector<TableWriter::Cell> MakeAttributeCells(const TableSourceLine& line,
                                                  AttributeValues values) {
    if (values.size() > 6) line.ThrowCellError(0, "an item can increase at most six attributes");
    values.resize(6);
    std::vector<TableWriter::Cell> cells;
    for (const auto& [attributeKey, value] : values) cells.push_back(attributeKey);
    for (const auto& [attributeKey, value] : values) cells.push_back(value);
    return cells;
}
constexpr auto itemColumns =
    "ID Level Title Quality Set Story SkinExpose Type SlashColor HeadType TopType K1 K2 K3 K4 K5 "
    "K6 "
    "V1 V2 V3 V4 V5 V6";
constexpr auto gemColumns = "ID Name Type Quality Story K1 K2 K3 K4 K5 K6 V1 V2 V3 V4 V5 V6";

struct EquipmentItem {
    const TableSourceLine& line;
    const EquipmentKind& kind;
    int quality = 0;           // 1 plain, 2 rare, 3 epic, 4 legendary
    int suitSortPosition = 0;  // used to sort the inventory, highest number first
    std::vector<AttributeFactor> attributeFactors;
    std::vector<LevelIndependentBonus> levelIndependentBonuses;
    std::string weaponType = "NONE";
    std::string slashColour = "0";   // colour of the weapon's slash, RRGGBB
    std::string headType = "HIDE";   // HeadType: how much of the face this head item shows
    std::string topType = "Normal";  // when trousers are visible with this top; Normal: always

    AttributeValues GetAttributesAtLevel(int level) const;
    void AddRowsTo(TableWriter& table) const;
};

AttributeValues EquipmentItem::GetAttributesAtLevel(int level) const {
    AttributeValues values;
    for (const AttributeFactor& attributeFactor : attributeFactors) {
        const ItemAttribute& attribute = *FindRowByName(attributes, attributeFactor.attribute);
        const double firstValue = attribute.baseValue * attributeFactor.attributeMultiplier;
        if (attribute.name == "hp" || attribute.name == "attack") {
            SetValue(values, attribute.attributeKey,
                     std::nearbyint(firstValue * GetAttributeGrowthFactor(quality, level)));
        } else {  // all other attributes grow much more slowly with the level
            const double value =
                firstValue * std::pow(qualityFactors[quality], 0.5) * (1 + 0.06 * (level - 1));
            SetValue(values, attribute.attributeKey, RoundToThousandths(value));
        }
    }
    if (weaponType != "NONE")
        SetValue(values, rangeKey,
                 weaponType == "STAFF"       ? 750
                 : weaponType == "DUALSWORD" ? 200
                                             : 220);
    for (const LevelIndependentBonus& feature : levelIndependentBonuses)
        SetValue(values, feature.attributeKey, feature.value);
    return values;
}

void EquipmentItem::AddRowsTo(TableWriter& table) const {
    const std::string number = line.SplitCell(0, 2)[1];
    for (int level = GetFirstLevelOfQuality(quality); level <= maxLevel; ++level) {
        std::vector<TableWriter::Cell> cells{number,           level,    line[1], quality,
                                             suitSortPosition, line[4],  "False", weaponType,
                                             slashColour,      headType, topType};
        std::ranges::move(MakeAttributeCells(line, GetAttributesAtLevel(level)),
                          std::back_inserter(cells));
        table.AddRow(line, std::move(cells));
    }
}

EquipmentItem ReadEquipmentItem(const TableSourceLine& line, int quality, int suitSortPosition) {
    std::string name = line.SplitCell(0, 2)[0];
    name[0] = static_cast<char>(std::toupper(name[0]));
    const EquipmentKind* kind = FindRowByName(kinds, name);
    if (!kind) line.ThrowCellError(0, "\"" + name + "\" is not a kind of equipment");

    EquipmentItem item{line, *kind, quality, suitSortPosition, kind->attributeFactors};
    for (const std::string& theme : line.SplitCell(2)) {
        if (theme == "-") continue;
        if (const LevelIndependentBonus* feature = FindRowByName(levelIndependentBonuses, theme)) {
            item.levelIndependentBonuses.push_back(*feature);
            continue;
        }
        const ItemAttribute& attribute = FindAttribute(line, 2, theme);
        auto attributeFactor =
            std::ranges::find(item.attributeFactors, attribute.name, &AttributeFactor::attribute);
        if (attributeFactor == item.attributeFactors.end())
            attributeFactor = item.attributeFactors.insert(attributeFactor, {attribute.name, 0});
        attributeFactor->attributeMultiplier += attribute.themeFactor;
    }
    if (name == "Weapon") {
        const std::vector<std::string> look = line.SplitCell(3, 2);
        item.weaponType = look[0];
        item.slashColour = look[1];
    }
    if (name == "Head") item.headType = line[3];
    if (name == "Top") item.topType = line[3];
    return item;
}

void AddItemTables(const std::filesystem::path& folder, TableWriters& tables) {
    const std::size_t first = tables.size();
    for (const EquipmentKind& kind : kinds)
        tables.emplace_back(std::string(kind.name), itemColumns);

    int quality = 0, suitSortPosition = 0;
    for (const TableSourceLine& line : ReadTableSource(folder / "Look.txt")) {
        if (line[0].starts_with("suit")) {
            // The last word, the name of the suit, is not used here.
            const std::vector<std::string> words = line.SplitCell(0);
            if (words.size() < 4)
                line.ThrowCellError(0,
                                    "a line that starts with \"suit\" needs the quality of the "
                                    "suit, its position in the list of all suits, and its name");
            quality = line.ToInteger(0, words[1]);
            suitSortPosition = line.ToInteger(0, words[2]);
            if (quality < 1 || quality > 4) line.ThrowCellError(0, "the quality must be 1 to 4");
            continue;
        }
        const EquipmentItem item = ReadEquipmentItem(line, quality, suitSortPosition);
        item.AddRowsTo(tables[first + (&item.kind - kinds)]);
    }
}

// Adds the points that an item is worth in the equipment ranking, by kind, quality and level.
void AddItemScoreTable(TableWriters& tables) {
    const TableSourceLine here{"Equipment.cpp"};
    TableWriter& table = tables.emplace_back("LookScore", "ID Quality Level Type Score");
    int id = 0;
    for (const EquipmentKind& kind : kinds) {
        std::string type(kind.name);
        std::ranges::transform(type, type.begin(), [](char c) { return std::toupper(c); });
        for (int quality = 1; quality <= 4; ++quality)
            for (int level = GetFirstLevelOfQuality(quality); level <= maxLevel; ++level)
                table.AddRow(here, {++id, quality, level, type,
                                    std::nearbyint(10 * GetAttributeGrowthFactor(quality, level))});
    }
}

void AddSuitSkillTable(const std::filesystem::path& folder, TableWriters& tables) {
    TableWriter& table = tables.emplace_back("EquipSuit", "ID EquipId Level Value1 Value2");
    int id = 0;
    for (const TableSourceLine& line : ReadTableSource(folder / "EquipSuit.txt"))
        for (int level = GetFirstLevelOfQuality(4); level <= maxLevel; ++level) {
            const double progress = (level - 7) / 23.0;
            const auto between = [&](std::size_t cell) {
                const double first = line.ReadCellNumber(cell),
                             last = line.ReadCellNumber(cell + 1);
                const double value = first + (last - first) * progress;
                return last < 10 ? RoundToThousandths(value) : std::nearbyint(value);
            };
            table.AddRow(line, {++id, line[0], level, between(1), between(3)});
        }
}

void AddGemTable(const std::filesystem::path& folder, TableWriters& tables) {
    TableWriter& table = tables.emplace_back("Gem", gemColumns);
    for (const TableSourceLine& line : ReadTableSource(folder / "Gem.txt")) {
        const std::vector<std::string> gives = line.SplitCell(4, 2);
        std::vector<TableWriter::Cell> cells{line[0], line[1], line[2], line[3], line[5]};
        std::ranges::move(MakeAttributeCells(line, {{FindAttribute(line, 4, gives[0]).attributeKey,
                                                     line.ToNumber(4, gives[1])}}),
                          std::back_inserter(cells));
        table.AddRow(line, std::move(cells));
    }
}

}  // namespace

void AddEquipmentTables(const std::filesystem::path& folder, TableWriters& tables) {
    AddItemTables(folder, tables);
    AddItemScoreTable(tables);
    AddSuitSkillTable(folder, tables);
    AddGemTable(folder, tables);
}
