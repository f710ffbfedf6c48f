#pragma once
#include "tests/evening/SimulatedServer.h"

struct TwoPhones : SimulatedServer {
    void Frame() {
        for (TestPhone* who : {&ann, &bob}) who->Frame();
        SimulatedServer::Frame();
    }
    // Returns false if the condition does not become true in time.
    bool PlayUntil(const std::function<bool()>& condition, double seconds = 20) {
        for (int left = int(seconds * 60); !condition(); --left) {
            if (left == 0) return false;
            Frame();
        }
        return true;
    }
    void Play(double seconds) {
        (void)PlayUntil([] { return false; }, seconds);
    }
    void Restart(TestPhone& who) {  // restarts the app, which keeps its stored data
        const std::string name = who.name;
        const auto phoneFolder = who.storageFolder;
        FakeConnection& connection = who.connection;
        std::destroy_at(&who);
        std::construct_at(&who, world, name, connection, phoneFolder);
    }

    FakeConnection annConnection{world.server}, bobConnection{world.server};
    TestPhone ann{world, "ann", annConnection}, bob{world, "bob", bobConnection};
};
