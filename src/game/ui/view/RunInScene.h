#pragma once
#include "engine/core/Task.h"

class App;

// Runs a task that belongs to the active scene, such as loading a page and opening it. When the
// scene ends, the task is cancelled, so that it cannot open anything over the next scene.
//
//     RunInScene(app, Load(app));
void RunInScene(App& app, Task<> task);
