#pragma once
#include <functional>
#include <string>

class App;

// Handles a tap on a link in the list of an item's attributes. Links about suits and other features
// open an explanation. Links about gems are passed to `onGemCommand`, because only the owner of the
// item can change its gems.
void OpenItemLink(App& app, const std::string& link,
                  const std::function<void(const std::string&)>& onGemCommand);
