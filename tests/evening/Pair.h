#pragma once
#include "tests/evening/House.h"

// Two friends, on a line each.
struct Pair : House {
    void Frame() {
        for (Guest* who : {&ann, &bob}) who->Frame();
        House::Frame();
    }
    bool Happens(const std::function<bool()>& event, double seconds = 20) {
        for (int left = int(seconds * 60); !event(); --left) {
            if (left == 0) return false;
            Frame();
        }
        return true;
    }
    void Play(double seconds) {
        (void)Happens([] { return false; }, seconds);
    }
    void Restart(Guest& who) {
        const std::string name = who.name;
        const auto kept = who.kept;
        Line& line = who.line;
        std::destroy_at(&who);
        std::construct_at(&who, world, name, line, kept);
    }

    Line annsLine{world.server}, bobsLine{world.server};
    Guest ann{world, "ann", annsLine}, bob{world, "bob", bobsLine};
};
