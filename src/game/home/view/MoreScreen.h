#pragma once

class App;

// The way to friends, boards and the book of all equipment.
void OpenMore(App& app);
