#pragma once
#include "forge/tables/Source.h"

class PassGrids;

// Creates the text of a table. Remembers from which source line each row was made.
class TableWriter {
public:
    struct Cell {
        Cell(std::string text) : text(std::move(text)) {}
        Cell(const char* text) : text(text) {}
        Cell(int number) : text(std::to_string(number)) {}
        Cell(double number);
        std::string text;
    };

    TableWriter(std::string name, const std::string& columns);  // `columns` are separated by spaces
    void AddRow(const TableSourceLine& source, std::vector<Cell> cells);

    std::string GetFileName() const { return name + "-Main.csv"; }
    const std::string& Text() const { return text; }
    const std::string& Location(std::size_t row) const { return rowLocations.at(row); }
    std::size_t CountRows() const { return rowLocations.size(); }

    const std::string name;

private:
    std::vector<std::string> columns;
    std::vector<std::string> rowLocations;  // FILE:LINE from which each row was made
    std::string text;                       // the whole table as CSV
};

// Each of these functions reads source files in `folder` and adds the tables that are made from
// them.
using TableWriters = std::vector<TableWriter>;
void AddEquipmentTables(const std::filesystem::path& folder, TableWriters& tables);
void AddBattleTables(const std::filesystem::path& folder, const PassGrids& grids,
                     TableWriters& tables);
void AddPlayerProgressTables(const std::filesystem::path& folder, TableWriters& tables);
void AddBarredWordTable(const std::filesystem::path& folder, TableWriters& tables);

double RoundToThousandths(double value);
