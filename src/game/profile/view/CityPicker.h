#pragma once
#include "game/data/Tables.h"
#include "game/ui/view/UiKit.h"

class PickerWheel;

// Two wheels side by side to choose a province and one of its cities. The entries in the middle are
// chosen.
class CityPicker : public Component {
public:
    // `cityNumber`: the city to start with; the first city if the number is unknown.
    CityPicker(Object& object, int cityNumber);

    int GetCity() const;

    static constexpr float height = 21;  // layout units

private:
    void ShowCities(int selectedIndex);

    const ProvincesByCode& provinces;
    PickerWheel &province, &city;
};
