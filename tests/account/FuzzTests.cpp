#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/data/Data.h"
#include "tests/Mutate.h"
#include "tests/account/PhonePlayer.h"
#include "tests/web/CannedServer.h"

TEST_CASE("randomly corrupted account data from the server does not crash the client") {
    World world;
    TestPlayer ann(world, "ann");
    ann.EditRecord([](PlayerRecord& record) {
        for (std::int32_t type = 0; type < 8; ++type)
            for (std::int32_t id = 1; id < 20; ++id)
                record.me.item.push_back({id, 9, ItemType(type), type, type, type, type});
        for (std::int32_t id = 1; id <= 20; ++id) record.me.gems.push_back({.gemId = id});
        record.me.achievements.push_back({1, 1});
    });
    const std::string validResponse =
        world.server.HandleRequest({"POST", InfoMeRequest::path, "", ann.token, ""}).json;

    std::mt19937 random(1);
    std::vector<std::string> responses;
    const int rounds = GetFuzzRoundCount(200);
    while (std::ssize(responses) < rounds)
        responses.push_back(CannedServer::MakeResponse(MutateText(validResponse, random)));
    CannedServer server(responses);
    HeadlessClient phone(server.Address());
    phone.api.timeout = 0.3;  // seconds; too short for the client to send a request twice
    int acceptedCount = 0;
    for (int i = 0; i < rounds; ++i) acceptedCount += bool(phone.Await(phone.account.InfoMe()));
    CHECK(acceptedCount > rounds / 10);
}
