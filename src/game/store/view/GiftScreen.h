#pragma once

class App;

// Opens the screen with the daily gifts: one for everybody, and one for owners of a season card.
void OpenGiftScreen(App& app);
