#pragma once
#include <filesystem>
#include <functional>
#include <glm/glm.hpp>
#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/core/Numbers.h"

namespace CLI {
class App;
}

// Parses the command line of a program. Handles --help and --version. An error is printed, and
// makes the exit status non-zero.
//
//     CommandLine line("oven", "bakes bread");
//     int loaves = 1;
//     line.Add("--loaves", loaves, "how many");
//     return line.Run(argc, argv, [&] { BakeBread(loaves); });
class CommandLine {
public:
    using Arguments = std::vector<std::string>;

    CommandLine(const std::string& name, const std::string& purpose);
    ~CommandLine();

    // Adds an option. If its name starts with a dash, the word after it is its value. Otherwise, it
    // is required and recognised by its position. `parse` reads the value, and throws
    // std::invalid_argument with the reason if it is invalid. --help shows `defaultText`.
    using ParseArgument = std::function<void(const std::string& word)>;
    void Add(const char* option, const ParseArgument& parse, const char* help,
             const std::string& defaultText = "");

    template <class Value>
    void Add(const char* option, Value& value, const char* help) {
        Add(
            option, [&value](const std::string& word) { ParseValue(word, value); }, help,
            FormatDefault(value));
    }

    template <class Choice, class Value>
    void AddChoice(const char* option, Value& value, const char* help,
                   const std::map<std::string, Choice>& choices) {
        std::string names;
        for (const auto& [name, choice] : choices) names += (names.empty() ? "" : ", ") + name;
        const ParseArgument parse = [&value, choices, names](const std::string& word) {
            const auto chosen = choices.find(word);
            if (chosen == choices.end())
                throw std::invalid_argument(word + " is not one of " + names);
            value = chosen->second;
        };
        Add(option, parse, (help + (": " + names)).c_str());
    }

    void AddFlag(const char* option, bool& value, const char* help, bool newValue = true);
    // Adds an argument that accepts any number of words.
    void AddPositionals(const char* name, const ParseArgument& parse, const char* help);

    // Adds a subcommand, which parses its own arguments.
    void AddCommand(const char* name, const char* help, std::function<void(const Arguments&)> run);

    int Run(int argc, char** argv, const std::function<void()>& body);

private:
    static void ParseValue(const std::string& word, std::string& value) { value = word; }
    static void ParseValue(const std::string& word, std::filesystem::path& value) { value = word; }
    template <class Number>
    static void ParseValue(const std::string& word, std::optional<Number>& value) {
        ParseValue(word, value.emplace());
    }
    template <class Number>
    static void ParseValue(const std::string& word, Number& value) {
        const auto number = ReadNumber<Number>(word);
        if (!number) throw std::invalid_argument(word + " is not a valid number");
        value = *number;
    }

    static std::string FormatDefault(const std::string& value) { return value; }
    static std::string FormatDefault(const std::filesystem::path& value) { return value.string(); }
    template <class Number>
    static std::string FormatDefault(const std::optional<Number>&) {
        return "";
    }
    template <class Number>
    static std::string FormatDefault(const Number& value) {
        return value == Number() ? "" : std::to_string(value);
    }

    std::unique_ptr<CLI::App> commandLineParser;
};

// Reads a size such as 540x960. Throws std::invalid_argument if the text is not a size.
glm::ivec2 ReadSize(const std::string& text);
