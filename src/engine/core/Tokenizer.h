#pragma once
#include <filesystem>
#include <functional>
#include <glm/vec3.hpp>
#include <string>
#include <string_view>
#include <vector>

// Splits a line of a content file into words and returns them one by one. A # that is a word of its
// own starts a comment, which is ignored.
class Tokenizer {
public:
    explicit Tokenizer(std::string_view line, std::string sourceName = "");

    bool IsAtEnd() const { return nextTokenIndex == tokens.size(); }
    std::string Next();
    bool SkipIfNext(std::string_view expected);
    bool IsNextTokenNumber() const;
    double ReadNextNumber();
    std::vector<double> ReadNextNumbers();  // all numbers before the next word that is not a number
    float ReadNextFloat() { return static_cast<float>(ReadNextNumber()); }
    glm::vec3 ReadNextVec3();

    // Returns the position of the last word that was read, as FILE:LINE:COLUMN. Lines and columns
    // are counted from 1.
    std::string GetLastWordLocation() const;

private:
    struct ParsedWord {
        std::string text;
        std::size_t tokenColumn;
    };
    const std::string sourceName;  // FILE:LINE, for error messages
    std::vector<ParsedWord> tokens;
    std::size_t nextTokenIndex = 0;
};

// Calls `handleLine` for each line of the file that contains words. If `handleLine` throws an
// exception, it is rethrown as a ContentError with the file, line and column.
void ForEachLine(const std::filesystem::path& file,
                 const std::function<void(Tokenizer&)>& handleLine);
