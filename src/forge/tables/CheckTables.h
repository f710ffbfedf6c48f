#pragma once
#include <string>
#include <vector>

class PassGrids;
class Tables;

struct TableFault {
    std::string file;
    int row = -1;  // from 0; -1: of the whole table
    std::string column, wish;
};

// Whether the tables fit together and have all that the game will look for.
std::vector<TableFault> CheckTables(const Tables& tables, const PassGrids& grids);
