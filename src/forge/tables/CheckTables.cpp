#include "forge/tables/CheckTables.h"
std::vector<TableFault> CheckTables(const Tables&, const PassGrids&) { return {}; }
