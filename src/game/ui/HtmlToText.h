#pragma once
#include <string>
#include <string_view>

// Converts a web page to plain text, in which headings start with "# ". Other texts are returned
// unchanged.
std::string HtmlToText(std::string_view page);
