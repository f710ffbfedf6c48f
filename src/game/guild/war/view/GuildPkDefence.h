#pragma once

class App;

// Who defends the guild in its war. Its leader chooses them.
void ShowDefence(App& app);
