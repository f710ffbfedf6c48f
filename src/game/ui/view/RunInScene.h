#pragma once
#include "engine/core/Task.h"

class App;

// Runs a task that belongs to the active scene, such as loading a page and opening it. When the
// scene ends, the task is cancelled, so that it cannot open anything over the next scene. Requests
// that it has already sent to the game server are still completed, and the account receives their
// results.
//
//     RunInScene(app, Load(app));
void RunInScene(App& app, Task<> task);
