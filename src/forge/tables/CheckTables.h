#pragma once
#include <filesystem>
#include <string>
#include <vector>

class PassGrids;

struct TableFault {
    std::string file;
    int row = -1;  // from 0; -1: of the whole table
    std::string column, requirement;
};

// Whether the tables in `share` fit together and have all that the game will look for. A cell that
// does not fit its column throws records::CellError.
std::vector<TableFault> CheckTables(const std::filesystem::path& share, const PassGrids& grids);
