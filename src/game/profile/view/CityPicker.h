#pragma once
#include "game/data/Tables.h"
#include "game/ui/view/UiKit.h"

class Wheel;

// Two wheels side by side, a province and one of its cities. What stands in the middle is chosen.
class CityPicker : public Component {
public:
    CityPicker(Object& object, int city);  // its number, or of none

    int City() const;

    static constexpr float height = 21;  // units

private:
    void ShowCities(int chosen);

    const Provinces& provinces;
    Wheel &province, &city;
};
