#pragma once
#include <functional>
#include <string>

class App;

// What a tap does on a link among the attributes of a piece: it explains a suit's skill or another
// feature. What is about gems goes to `onGemCommand`, as the piece's owner alone can do it.
void OpenItemLink(App& app, const std::string& link,
                  const std::function<void(const std::string&)>& onGemCommand);
