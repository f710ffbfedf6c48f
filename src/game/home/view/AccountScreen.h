#pragma once

class App;

// Where players delete their account.
void OpenAccount(App& app);
