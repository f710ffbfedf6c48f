#pragma once
#include <filesystem>
#include <string>
#include <vector>

class PassGrids;

struct TableFault {
    std::string file;
    int row = -1;  // index of the row, starting at 0; -1 if the fault is not in a certain row
    std::string column;
    std::string requirement;
};

// Returns mistakes in the tables of a folder, such as missing rows. Throws records::CsvCellError if
// the content of a cell does not have the type of its column.
std::vector<TableFault> CheckTables(const std::filesystem::path& folder, const PassGrids& grids);
