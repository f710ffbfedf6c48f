#pragma once
#include <string>
#include <string_view>

// The words of a web page, for a phone that shows them without a browser: a line a paragraph, and
// headings after "# " and an empty line. A text without tags stays as it is.
std::string HtmlToText(std::string_view page);
