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

// What a program can be told. It answers to --help and --version by itself; what it does not
// understand it refuses in one line, and it says so with its exit status.
//
//     CommandLine line("oven", "bakes bread");
//     int loaves = 1;
//     line.Add("--loaves", loaves, "how many");
//     return line.Run(count, words, [&] { Bake(loaves); });
class CommandLine {
public:
    using Arguments = std::vector<std::string>;

    CommandLine(const std::string& name, const std::string& purpose);
    ~CommandLine();

    // An option with dashes takes the next word; one without must come, in its place. What `take`
    // does not understand it throws as std::invalid_argument, with the reason. --help tells what is
    // usual.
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
            if (chosen == choices.end()) throw std::invalid_argument(word + " is none of " + all);
            value = chosen->second;
        };
        Add(option, take, (help + (": " + all)).c_str());
    }

    void AddFlag(const char* option, bool& value, const char* help, bool becomes = true);
    void AddPositionals(const char* name, const ParseArgument& take,
                        const char* help);  // any number of words

    // One of several things that it does, whose own words are not looked at here.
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
        if (!number) throw std::invalid_argument(word + " is no number here");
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

// Such as 540x960; whatever else is no size, which it throws as std::invalid_argument.
glm::ivec2 ReadSize(const std::string& text);
