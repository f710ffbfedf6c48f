#include "forge/tables/TableWriter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

TableWriter::Cell::Cell(double number) {
    char digits[32];
    std::snprintf(digits, sizeof digits, "%.7g", number);
    text = digits;
}

TableWriter::TableWriter(std::string name, const std::string& columns) : name(std::move(name)) {
    for (std::size_t start = 0, end; start < columns.size(); start = end + 1) {
        end = std::min(columns.find(' ', start), columns.size());
        this->columns.push_back(columns.substr(start, end - start));
        text += (start ? "," : "") + this->columns.back();
    }
}

void TableWriter::AddRow(const TableSourceLine& source, std::vector<Cell> cells) {
    for (std::size_t i = 0; i < columns.size(); ++i) {
        if (i == cells.size()) source.ThrowCellError(i, columns[i] + " is missing");
        const std::string& cell = cells[i].text;
        if (cell.empty()) source.ThrowCellError(i, columns[i] + " is empty");
        if (cell.find_first_of(",\"") != cell.npos)
            source.ThrowCellError(
                i, columns[i] + " contains a comma or quotation mark; use the Chinese ones");
        text += (i ? "," : "\n") + cell;
    }
    if (cells.size() > columns.size())
        source.ThrowCellError(columns.size(), "the line has more cells than the table has columns");
    rowLocations.push_back(source.Location());
}

double RoundToThousandths(double value) {
    char digits[64];
    // Printing with three decimals is more exact than multiplying by 1000, rounding and dividing.
    std::snprintf(digits, sizeof digits, "%.3f", value);
    return std::strtod(digits, nullptr);
}
