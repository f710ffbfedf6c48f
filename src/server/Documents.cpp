#include "server/Documents.h"

#include <sstream>

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/core/Settings.h"

static std::string Escaped(std::string_view line) {
    std::string escaped;
    for (const char letter : line)
        if (letter == '<')
            escaped += "&lt;";
        else if (letter == '&')
            escaped += "&amp;";
        else
            escaped += letter;
    return escaped;
}

// Converts a text to an HTML page. Each line becomes a paragraph, or a heading if it starts with "#
// ". The first heading is also the page's title.
static std::string ToPage(const std::string& text) {
    std::string page = R"(<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<style>
body { max-width: 40em; margin: auto; padding: 1.5em; background: #ecf5ff; color: #5c6178;
       font: 16px/1.7 sans-serif; }
h1 { font-size: 1.5em; }
h2 { font-size: 1.15em; margin-top: 2em; }
</style>
)";
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.empty()) continue;
        const bool isHeading = line.starts_with("# ");
        const std::string words = Escaped(isHeading ? line.substr(2) : line);
        if (isHeading && page.ends_with("</style>\n"))
            page += "<title>" + words + "</title>\n<h1>" + words + "</h1>\n";
        else
            page += isHeading ? "<h2>" + words + "</h2>\n" : "<p>" + words + "</p>\n";
    }
    return page;
}

std::optional<std::string> FindDocument(const Settings& settings, std::string_view path) {
    static constexpr std::string_view contact = "{Contact}";
    for (const std::string name : {"userAgreement", "privacyPolicy"}) {
        if (path != "/" + name) continue;
        std::string text = GetFileContent(ResourceFolder() / "Documents" / (name + ".txt"));
        if (const std::size_t at = text.find(contact); at != text.npos)
            text.replace(at, contact.size(),
                         settings.Has("Contact") ? settings.Text("Contact")
                                                 : "这个服务器还没有填写联系方式。");
        return ToPage(text);
    }
    return {};
}
