#pragma once

class App;

// The gifts of every day: one for all, and one for who has a season card.
void OpenGifts(App& app);
