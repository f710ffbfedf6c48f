#include "game/store/view/AlertSeasonCard.h"

AlertSeasonCard::AlertSeasonCard(Object& object) : Component(object) {
    GetOrAddRect(object).Place(6, 16.5f, 7, 16.75f).Add<Image>("AlertSeasonCard").acceptsTouches =
        false;
}
