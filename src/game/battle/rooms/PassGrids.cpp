#include "game/battle/rooms/PassGrids.h"

#include <algorithm>
#include <charconv>
#include <fstream>

#include "engine/core/Archive.h"

namespace {

// Parses the file with all grids. Its errors name the line.
class GridReader {
public:
    explicit GridReader(const std::filesystem::path& file) : name(file.filename()), file(file) {
        if (!this->file) throw ContentError(file.string() + ": cannot be read");
    }

    std::map<int, std::map<int, PassGrid>> Read() {
        for (std::string lineText; std::getline(file, lineText);) {
            ++lineNumber;
            if (lineText.empty() || lineText[0] == '#') continue;
            std::vector<std::int32_t> row = ParseNumbers(lineText);
            // A line with two numbers starts a new room: rows are always longer.
            if (row.size() == 2) {
                ThrowIfRoomIsInvalid();
                grid = &gridsByMap[row[0]][row[1]];
                if (!grid->rows.empty()) Fail("this room is defined twice");
                continue;
            }
            if (!grid) Fail("a room must start with a line of two numbers: the map and the room");
            if (!grid->rows.empty() && row.size() != grid->rows[0].size())
                Fail("this row must be as long as the rows above");
            grid->rows.push_back(std::move(row));
        }
        ThrowIfRoomIsInvalid();
        return std::move(gridsByMap);
    }

private:
    std::vector<std::int32_t> ParseNumbers(const std::string& text) const {
        std::vector<std::int32_t> numbers;
        const char* end = text.data() + text.size();
        for (const char* next = text.data(); next < end;) {
            auto [numberEnd, error] = std::from_chars(next, end, numbers.emplace_back());
            if (error != std::errc() || (numberEnd < end && *numberEnd != ' '))
                Fail("expected a whole number at character " +
                     std::to_string(next - text.data() + 1) + " of this line");
            next = numberEnd + 1;
        }
        return numbers;
    }

    void ThrowIfRoomIsInvalid() const {
        if (!grid) return;
        if (grid->rows.empty()) Fail("the room above has no rows");
        if (CountCells(Cell::StartP1) != 1)
            Fail("the room above needs exactly one cell with code 2 (start of player 1)");
        if (CountCells(Cell::StartP2) > 1)
            Fail("the room above has several cells with code 3 (start of player 2)");
        if (CountCells(Cell::Door) > 1) Fail("the room above has several cells with code 4 (door)");
    }

    std::ptrdiff_t CountCells(int code) const {
        std::ptrdiff_t count = 0;
        for (const auto& row : grid->rows) count += std::ranges::count(row, code);
        return count;
    }

    [[noreturn]] void Fail(const std::string& message) const {
        throw ContentError(name + ":" + std::to_string(lineNumber) + ": " + message);
    }

    const std::string name;
    std::ifstream file;
    int lineNumber = 0;
    std::map<int, std::map<int, PassGrid>> gridsByMap;
    PassGrid* grid = nullptr;  // the room that is being read
};

}  // namespace

PassGrids::PassGrids(const std::filesystem::path& file) : gridsByMap(GridReader(file).Read()) {}

std::optional<PassGrid> PassGrids::SetArea(int map, int number) const {
    auto grids = gridsByMap.find(map);
    if (grids == gridsByMap.end()) return {};
    auto grid = grids->second.find(number);
    if (grid != grids->second.end()) return grid->second;
    return grids->second.at(map == 2 ? 18 : map == 3 ? 26 : 1);
}
