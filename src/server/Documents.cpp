#include "server/Documents.h"

#include <sstream>

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/core/Settings.h"

static std::string EscapeHtml(std::string_view text) {
    std::string escaped;
    for (const char character : text)
        if (character == '<')
            escaped += "&lt;";
        else if (character == '&')
            escaped += "&amp;";
        else
            escaped += character;
    return escaped;
}

// Converts a text to an HTML page. Lines that start with "# " become headings, the others
// paragraphs. The first heading is also the page's title.
static std::string ToHtmlPage(const std::string& text) {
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
        const std::string content = EscapeHtml(isHeading ? line.substr(2) : line);
        if (isHeading && page.ends_with("</style>\n"))
            page += "<title>" + content + "</title>\n<h1>" + content + "</h1>\n";
        else
            page += isHeading ? "<h2>" + content + "</h2>\n" : "<p>" + content + "</p>\n";
    }
    return page;
}

std::optional<std::string> FindPage(const Settings& settings, std::string_view path) {
    static constexpr std::string_view contactPlaceholder = "{Contact}";
    static constexpr std::pair<std::string_view, const char*> pages[] = {
        {"/", "server.txt"},
        {"/userAgreement", "userAgreement.txt"},
        {"/privacyPolicy", "privacyPolicy.txt"},
    };
    for (const auto& [pagePath, file] : pages) {
        if (path != pagePath) continue;
        std::string text = GetFileContent(ResourceFolder() / "Documents" / file);
        if (const std::size_t position = text.find(contactPlaceholder); position != text.npos)
            text.replace(
                position, contactPlaceholder.size(),
                settings.Has("Contact") ? settings.GetText("Contact") : "暂时没有联系方式。");
        return ToHtmlPage(text);
    }
    return {};
}
