#pragma once
#include <cstdint>

class App;

// Opens the page of any guild, or tells that there is none any more.
void ShowGuild(App& app, std::int32_t guild);
