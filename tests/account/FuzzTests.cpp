#include "game/account/requests/AccountRequests.h"
#include "tests/Mutate.h"
#include "tests/account/PhonePlayer.h"
#include "tests/web/CannedServer.h"

TEST_CASE("random changes in the account's data do not crash the client") {
    World world;
    TestPlayer ann(world, "ann");
    ann.Edit([](PlayerRecord& record) {
        for (std::int32_t type = 0; type < 8; ++type)
            for (std::int32_t id = 1; id < 20; ++id)
                record.me.item.push_back({id, 9, ItemType(type), type, type, type, type});
        for (std::int32_t id = 1; id <= 20; ++id) record.me.gems.push_back({.gemId = id});
        record.me.achievements.push_back({1, 1});
    });
    const std::string whole =
        world.server.HandleRequest({"POST", InfoMeRequest::path, "", ann.token, ""}).text;

    std::mt19937 random(1);
    std::vector<std::string> answers;
    const int rounds = Rounds(200);
    while (std::ssize(answers) < rounds)
        answers.push_back(CannedServer::Answer(Mutated(whole, random)));
    CannedServer server(answers);
    HeadlessClient phone(server.Address());
    phone.api.timeout = 0.3;  // too short for a second attempt
    int taken = 0;
    for (int i = 0; i < rounds; ++i) taken += bool(phone.Await(phone.account.InfoMe()));
    CHECK(taken > rounds / 10);
}
