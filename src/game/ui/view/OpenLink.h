#pragma once
#include <string>

class App;

// Opens a link in the phone's browser. Links that IsWebLink rejects are ignored.
void OpenLink(App& app, const std::string& address);
