// Creates the tables of equipment: the attributes of all items at each level, their scores, the
// skills of suits, and gems.
#include <algorithm>
#include <array>
#include <cmath>

#include "forge/tables/TableWriter.h"

namespace {

// An attribute that an item can increase. `key` is its number in the tables. `baseValue` is the
// value that an item of the lowest quality adds at level 1, before it is multiplied by the factor
// of the item's kind. `themeFactor` is added to this factor if the attribute is a theme of the
// item.
struct Attribute {
    std::string_view name;
    int key;
    double base, themeShares = 1;
};
constexpr Attribute attributes[] = {
    {"hp", 1, 100, 0.4}, {"attack", 2, 12, 0.4}, {"damage", 3, 2},   {"defence", 4, 6},
    {"haste", 5, 0.03},  {"critical", 6, 0.03},  {"wound", 7, 0.08}, {"pace", 8, 10},
    {"coins", 10, 3},    {"pet", 11, 0.05},
};
constexpr int range = 9;

// A theme that adds a fixed value, whatever the quality and level of the item.
struct Feature {
    std::string_view name;
    int key;
    double value;
};
constexpr Feature features[] = {{"heavy", 5, -0.1},
                                {"catcloud", 100, 1},
                                {"horse", 101, 1},
                                {"moon", 102, 1},
                                {"zero", 105, 1}};

struct Share {
    std::string_view attribute;
    double shares;
};

// A kind of equipment, with the attributes that all items of this kind increase.
struct Kind {
    std::string_view name;
    std::vector<Share> gives;
};
const Kind kinds[] = {
    {"Head", {{"hp", 0.6}}},
    {"Top", {{"hp", 1}, {"defence", 0.6}}},
    {"Bottom", {{"hp", 0.6}, {"defence", 0.4}}},
    {"Weapon", {{"attack", 1}}},
    {"Jewelry", {{"attack", 0.4}}},
    {"Ring", {{"attack", 0.5}}},
    {"Pet", {{"attack", 0.5}, {"hp", 0.5}}},
    {"Mount", {{"hp", 0.8}}},
};

// How much an item's attributes grow with its quality (1 to 4).
constexpr double strength[] = {0, 1, 1.35, 1.8, 2.4};
constexpr int maxLevel = 30;

int FirstLevel(int quality) { return 2 * quality - 1; }

double GrowthOf(int quality, int level) { return strength[quality] * (1 + 0.25 * (level - 1)); }

template <class List>
auto Find(const List& list, std::string_view name) {
    auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.name == name; });
    return found == std::end(list) ? nullptr : &*found;
}

const Attribute& FindAttribute(const SourceLine& line, std::size_t cell, std::string_view name) {
    if (const Attribute* attribute = Find(attributes, name)) return *attribute;
    line.Fail(cell, "\"" + std::string(name) + "\" is not an attribute");
}

// Keys of attributes with the values that are added.
using Given = std::vector<std::pair<int, double>>;

void Put(Given& given, int key, double value) {
    auto there = std::ranges::find(given, key, &Given::value_type::first);
    if (there == given.end()) there = given.insert(there, {key, 0});
    there->second = value;
}

std::vector<TableWriter::Cell> Columns(const SourceLine& line, Given given) {
    if (given.size() > 6) line.Fail(0, "an item can increase at most six attributes");
    given.resize(6);
    std::vector<TableWriter::Cell> cells;
    for (const auto& [key, value] : given) cells.push_back(key);
    for (const auto& [key, value] : given) cells.push_back(value);
    return cells;
}
constexpr auto pieceColumns =
    "ID Level Title Quality Set Story SkinExpose Type SlashColor HeadType TopType K1 K2 K3 K4 K5 "
    "K6 "
    "V1 V2 V3 V4 V5 V6";
constexpr auto gemColumns = "ID Name Type Quality Story K1 K2 K3 K4 K5 K6 V1 V2 V3 V4 V5 V6";

struct Piece {
    const SourceLine& line;
    const Kind& kind;
    int quality = 0, place = 0;  // of the suit; `suitOrder` is its position in sorted lists
    std::vector<Share> shares;
    std::vector<Feature> features;
    std::string weapon = "NONE", slash = "0", head = "HIDE", top = "Normal";

    Given At(int level) const;
    void AddTo(TableWriter& sheet) const;
};

Given Piece::At(int level) const {
    Given given;
    for (const Share& share : shares) {
        const Attribute& attribute = *Find(attributes, share.attribute);
        const double first = attribute.base * share.shares;
        if (attribute.name == "hp" || attribute.name == "attack") {
            Put(given, attribute.key, std::nearbyint(first * GrowthOf(quality, level)));
        } else {  // other attributes grow much more slowly
            const double of = first * std::pow(strength[quality], 0.5) * (1 + 0.06 * (level - 1));
            Put(given, attribute.key, RoundedToThousandths(of));
        }
    }
    if (weapon != "NONE")
        Put(given, range, weapon == "STAFF" ? 750 : weapon == "DUALSWORD" ? 200 : 220);
    for (const Feature& feature : features) Put(given, feature.key, feature.value);
    return given;
}

void Piece::AddTo(TableWriter& sheet) const {
    const std::string number = line.Words(0, 2)[1];
    for (int level = FirstLevel(quality); level <= maxLevel; ++level) {
        std::vector<TableWriter::Cell> cells{number,  level,  line[1], quality, place, line[4],
                                             "False", weapon, slash,   head,    top};
        std::ranges::move(Columns(line, At(level)), std::back_inserter(cells));
        sheet.Add(line, std::move(cells));
    }
}

Piece ReadPiece(const SourceLine& line, int quality, int place) {
    std::string name = line.Words(0, 2)[0];
    name[0] = static_cast<char>(std::toupper(name[0]));
    const Kind* kind = Find(kinds, name);
    if (!kind) line.Fail(0, "\"" + name + "\" is not a kind of equipment");

    Piece piece{line, *kind, quality, place, kind->gives};
    for (const std::string& theme : line.Words(2)) {
        if (theme == "-") continue;
        if (const Feature* feature = Find(features, theme)) {
            piece.features.push_back(*feature);
            continue;
        }
        const Attribute& attribute = FindAttribute(line, 2, theme);
        auto share = std::ranges::find(piece.shares, attribute.name, &Share::attribute);
        if (share == piece.shares.end()) share = piece.shares.insert(share, {attribute.name, 0});
        share->shares += attribute.themeShares;
    }
    if (name == "Weapon") {
        const std::vector<std::string> look = line.Words(3, 2);
        piece.weapon = look[0];
        piece.slash = look[1];
    }
    if (name == "Head") piece.head = line[3];
    if (name == "Top") piece.top = line[3];
    return piece;
}

void AddPieces(const std::filesystem::path& folder, Sheets& sheets) {
    const std::size_t first = sheets.size();
    for (const Kind& kind : kinds) sheets.emplace_back(std::string(kind.name), pieceColumns);

    int quality = 0, place = 0;
    for (const SourceLine& line : ReadSource(folder / "Look.txt")) {
        if (line[0].starts_with("suit")) {
            // The last word is the name of the suit.
            const std::vector<std::string> words = line.Words(0);
            if (words.size() < 3) line.Fail(0, "a suit needs a quality and a position");
            quality = line.ToWhole(0, words[1]);
            place = line.ToWhole(0, words[2]);
            if (quality < 1 || quality > 4) line.Fail(0, "the quality must be 1 to 4");
            continue;
        }
        const Piece piece = ReadPiece(line, quality, place);
        piece.AddTo(sheets[first + (&piece.kind - kinds)]);
    }
}

// Adds the points that an item is worth in the equipment ranking, by kind, quality and level.
void AddLookScores(Sheets& sheets) {
    const SourceLine here{"Equipment.cpp"};
    TableWriter& sheet = sheets.emplace_back("LookScore", "ID Quality Level Type Score");
    int id = 0;
    for (const Kind& kind : kinds) {
        std::string type(kind.name);
        std::ranges::transform(type, type.begin(), [](char c) { return std::toupper(c); });
        for (int quality = 1; quality <= 4; ++quality)
            for (int level = FirstLevel(quality); level <= maxLevel; ++level)
                sheet.Add(here, {++id, quality, level, type,
                                 std::nearbyint(10 * GrowthOf(quality, level))});
    }
}

void AddSuitSkills(const std::filesystem::path& folder, Sheets& sheets) {
    TableWriter& sheet = sheets.emplace_back("EquipSuit", "ID EquipId Level Value1 Value2");
    int id = 0;
    for (const SourceLine& line : ReadSource(folder / "EquipSuit.txt"))
        for (int level = FirstLevel(4); level <= maxLevel; ++level) {
            const double share = (level - 7) / 23.0;
            const auto between = [&](std::size_t cell) {
                const double first = line.Number(cell), last = line.Number(cell + 1);
                const double value = first + (last - first) * share;
                return last < 10 ? RoundedToThousandths(value) : std::nearbyint(value);
            };
            sheet.Add(line, {++id, line[0], level, between(1), between(3)});
        }
}

void AddGems(const std::filesystem::path& folder, Sheets& sheets) {
    TableWriter& sheet = sheets.emplace_back("Gem", gemColumns);
    for (const SourceLine& line : ReadSource(folder / "Gem.txt")) {
        const std::vector<std::string> gives = line.Words(4, 2);
        std::vector<TableWriter::Cell> cells{line[0], line[1], line[2], line[3], line[5]};
        std::ranges::move(
            Columns(line, {{FindAttribute(line, 4, gives[0]).key, line.ToNumber(4, gives[1])}}),
            std::back_inserter(cells));
        sheet.Add(line, std::move(cells));
    }
}

}  // namespace

void AddEquipment(const std::filesystem::path& folder, Sheets& sheets) {
    AddPieces(folder, sheets);
    AddLookScores(sheets);
    AddSuitSkills(folder, sheets);
    AddGems(folder, sheets);
}
