#include <regex>
#include <sstream>

#include "server/Areas.h"
#include "tests/Mutate.h"
#include "tests/SourceFolder.h"
#include "tests/server/World.h"

// Every name that a request may have.
static std::vector<std::string> FieldNames() {
    std::set<std::string> names;
    const std::regex record(R"(RECORD\(\w+,([^)]*)\))"), name(R"(\w+)");
    const std::filesystem::path requests = SourceFolder() / "src/game/account/requests";
    for (const auto& entry : std::filesystem::directory_iterator(requests)) {
        std::ostringstream text;
        text << std::ifstream(entry.path()).rdbuf();
        const std::string all = text.str();
        for (std::sregex_iterator at(all.begin(), all.end(), record), end; at != end; ++at) {
            const std::string fields = (*at)[1];
            for (std::sregex_iterator each(fields.begin(), fields.end(), name); each != end; ++each)
                names.insert(each->str());
        }
    }
    names.erase("deed");  // whose number is done once
    return {names.begin(), names.end()};
}

TEST_CASE("no request ends the server, whatever it asks") {
    World world;
    world.server.log.enable = false;
    const std::vector<std::string> names = FieldNames();
    REQUIRE(names.size() > 50);
    std::vector<std::string_view> paths;
    for (const auto area :
         {AccountEndpoints(), PhotoEndpoints(), LikeEndpoints(), BoardEndpoints(),
          InviteEndpoints(), GuildEndpoints(), StoreEndpoints(), EquipmentEndpoints(),
          RewardEndpoints(), GuildWarEndpoints(), SeasonalRankEndpoints(), GiftEndpoints(),
          PaymentEndpoints(), ServiceEndpoints(), NoticeEndpoints()})
        for (const Endpoint& endpoint : area)
            if (endpoint.path != DeleteAccountRequest::path && !endpoint.isForDevelopers)
                paths.push_back(endpoint.path);

    std::vector<std::unique_ptr<TestPlayer>> players;
    for (int i = 1; i < 7; ++i) {
        players.push_back(std::make_unique<TestPlayer>(world, "player" + std::to_string(i)));
        players.back()->Edit([](PlayerRecord& rich) {
            rich.me.profile.star = rich.me.profile.moon = 1'000'000'000;
            rich.me.profile.welcome = 4;
            rich.me.dream.card = std::numeric_limits<std::int32_t>::max();
        });
    }
    std::mt19937 random(1);
    int accepted = 0;
    for (int i = Rounds(3'000); i > 0; --i) {
        const TestPlayer& player = *players[random() % players.size()];
        std::string form;
        for (const std::string& name : names)
            if (random() % 10 > 0) form += name + "=" + std::to_string(random() % 8) + "&";
        if (random() % 2 == 0) form = Mutated(form, random);
        const std::string_view path = paths[random() % paths.size()];
        CAPTURE(path);
        CAPTURE(form);
        accepted += !world.server.Answer({"POST", path, "", player.token, form}).isRefusal;
        if (i % 500 == 0) world.server.MoveClock(7 * hour);
    }
    CHECK(accepted > 300);
    for (const auto& player : players) {
        CHECK(player->Me().profile.moon >= 0);
        CHECK(player->Me().profile.star >= 0);
    }
}
