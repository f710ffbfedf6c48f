#pragma once

class App;

// What the festival gives away and sells, over the home screen. Nothing without a festival.
void ShowPromotions(App& app);
