#pragma once
#include <string>

class App;

// Opens a link in the phone's browser, if it leads to a page of the web.
void OpenLink(App& app, const std::string& address);
