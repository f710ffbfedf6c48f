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

// Parses the command line of a program. Handles --help and --version. An error is printed in one
// line, and makes the exit status non-zero.
//
//     CommandLine line("oven", "bakes bread");
//     int loaves = 1;
//     line.Add("--loaves", loaves, "how many");
//     return line.Run(argc, argv, [&] { Bake(loaves); });
class CommandLine {
public:
    using Arguments = std::vector<std::string>;

    CommandLine(const std::string& name, const std::string& purpose);
    ~CommandLine();

    // Adds an option. With dashes in its name, it takes the next word; without dashes, it is
    // required and recognised by its position. `parse` reads the word, and throws
    // std::invalid_argument with the reason if it is invalid. --help shows `defaultText`.
    using ParseArgument = std::function<void(const std::string& word)>;
    void Add(const char* option, const ParseArgument& take, const char* help,
             const std::string& defaultText = "");

    template <class Value>
    void Add(const char* option, Value& value, const char* help) {
        Add(
            option, [&value](const std::string& word) { Read(word, value); }, help, Usual(value));
    }

    template <class Choice, class Value>
    void AddChoice(const char* option, Value& value, const char* help,
                   const std::map<std::string, Choice>& choices) {
        std::string all;
        for (const auto& [name, choice] : choices) all += (all.empty() ? "" : ", ") + name;
        const ParseArgument take = [&value, choices, all](const std::string& word) {
            const auto chosen = choices.find(word);
            if (chosen == choices.end())
                throw std::invalid_argument(word + " is not one of " + all);
            value = chosen->second;
        };
        Add(option, take, (help + (": " + all)).c_str());
    }

    void AddFlag(const char* option, bool& value, const char* help, bool becomes = true);
    // Adds an argument that accepts any number of words.
    void AddPositionals(const char* name, const ParseArgument& take, const char* help);

    // Adds a subcommand, which parses its own arguments.
    void AddCommand(const char* name, const char* help, std::function<void(const Arguments&)> run);

    int Run(int count, char** argv, const std::function<void()>& body);

private:
    static void Read(const std::string& word, std::string& value) { value = word; }
    static void Read(const std::string& word, std::filesystem::path& value) { value = word; }
    template <class Number>
    static void Read(const std::string& word, std::optional<Number>& value) {
        Read(word, value.emplace());
    }
    template <class Number>
    static void Read(const std::string& word, Number& value) {
        const auto number = ReadNumber<Number>(word);
        if (!number) throw std::invalid_argument(word + " is not a valid number");
        value = *number;
    }

    static std::string Usual(const std::string& value) { return value; }
    static std::string Usual(const std::filesystem::path& value) { return value.string(); }
    template <class Number>
    static std::string Usual(const std::optional<Number>&) {
        return "";
    }
    template <class Number>
    static std::string Usual(const Number& value) {
        return value == Number() ? "" : std::to_string(value);
    }

    std::unique_ptr<CLI::App> program;
};

// Reads a size such as 540x960. Throws std::invalid_argument if the text is not a size.
glm::ivec2 ReadSize(const std::string& text);
