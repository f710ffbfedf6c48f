#pragma once
#include "engine/core/Task.h"

class App;

// Runs work for what the active scene shows, such as fetching a page and opening it. It ends with
// that scene, wherever it waits, so that nothing opens over the next one. What it has asked of the
// game server goes on to its end, and the account has what that brings.
//
//     RunInScene(app, Load(app));
void RunInScene(App& app, Task<> work);
