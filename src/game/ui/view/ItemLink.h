#pragma once
#include <functional>
#include <string>

class App;

// Handles a tap on a link in the list of an item's attributes. Links about suits and other features
// open an explanation. Links about gems are passed to `onGemCommand`, which can be empty.
void OpenItemLink(App& app, const std::string& link,
                  const std::function<void(const std::string&)>& onGemCommand);
