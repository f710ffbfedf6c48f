#pragma once
#include <filesystem>
#include <string>
#include <vector>

// A line of a source file in content/tables. It consists of cells that are separated by "|". If a
// cell is missing or invalid, a ContentError with the file, line and column is thrown.
struct TableSourceLine {
    std::string file;
    int line = 0;  // starting at 1
    std::vector<std::string> cells;

    std::string Location() const { return file + ":" + std::to_string(line); }
    const std::string& operator[](std::size_t cell) const;
    std::vector<std::string> SplitCell(std::size_t cell) const;
    std::vector<std::string> SplitCell(std::size_t cell, std::size_t count) const;
    double ReadCellNumber(std::size_t cell) const { return ToNumber(cell, (*this)[cell]); }
    double ToNumber(std::size_t cell, const std::string& word) const;
    int ToInteger(std::size_t cell, const std::string& word) const;
    [[noreturn]] void ThrowCellError(std::size_t cell, const std::string& fault) const;
};

std::vector<TableSourceLine> ReadTableSource(const std::filesystem::path& file);
