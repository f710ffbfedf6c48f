#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// The values of this deployment: addresses, keys, salts and app ids. Settings.txt names, explains
// and sets them all; LocalSettings.txt changes some for this machine, and an environment variable,
// DREAM_ and the name, one for this run.
//
// What is wrong with a setting is thrown as ContentError, one line that names file and line and
// never shows the value.
class Settings {
public:
    Settings();  // of the files that lie beside this program
    Settings(const std::filesystem::path& documented, const std::filesystem::path& local);

    // A setting without a value switches off what needs it.
    bool Has(std::string_view name) const;

    std::string Text(std::string_view name) const;
    int Number(std::string_view name) const;
    std::string Address(std::string_view name) const;  // http or https, and no slash at its end

private:
    struct Setting {
        std::string value, place;
    };

    void Read(const std::filesystem::path& file, bool isDocumented);
    const Setting& Find(std::string_view name) const;

    std::map<std::string, Setting, std::less<>> settings;
};
