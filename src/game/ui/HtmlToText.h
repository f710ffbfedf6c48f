#pragma once
#include <string>
#include <string_view>

// Converts a web page to plain text. Each paragraph becomes one line. Headings start with "# " and
// have an empty line above them. Text that is not HTML is returned unchanged.
std::string HtmlToText(std::string_view page);
