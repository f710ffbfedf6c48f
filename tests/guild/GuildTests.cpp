#include <doctest/doctest.h>

#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/GuildRequests.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"
#include "game/guild/GuildChanges.h"
#include "game/store/OpenChest.h"
#include "server/Photos.h"
#include "tests/account/BadLine.h"
#include "tests/account/PhonePlayer.h"
#include "tests/server/Pictures.h"

namespace {

struct Guildsman : PhonePlayer {
    Guildsman(World& world, const std::string& name, HttpServer* line = nullptr)
        : PhonePlayer(world, name, line) {
        Grant([&](StructMe& me) { me.profile.name = name; });
    }

    int Id() const { return data.me->userId; }
    std::string Avatar() {
        const std::string name = std::to_string(Id()) + "_1";
        REQUIRE(SavePhoto(world.server.database, Id(), name, Jpeg(32, 32)));
        return name;
    }
    int Found(const std::string& name) {
        Grant([](StructMe& me) { me.profile.moon += guildPriceMoon; });
        REQUIRE(Await(account.Execute<GuildCreateRequest>(name, std::nullopt, Avatar())));
        Await(guild.RefreshMyGuildAsync());
        return Mine().guild.id;
    }
    std::vector<GuildApplyDetail> Applications() {
        return Await(api.Call<GuildApplyListRequest>(Mine().guild.id, 0)).data.guildApplyList;
    }
    GuildDetail Mine() const { return data.account.Get().myGuild.value_or(GuildDetail{}); }
    std::string Told() { return screen.toasts.empty() ? "" : screen.toasts.back(); }
    // Reloads the data, as the client does after a notice from the game server.
    void HearOfGuild() {
        Await(account.Reload());
        Await(guild.RefreshMyGuildAsync());
    }

    GSubjects& subjects = app.Provide<GSubjects>();
};

}  // namespace

TEST_CASE("a guild can be founded, joined, transferred, left and disbanded") {
    World world;
    Guildsman ann(world, "ann"), bob(world, "bob"), cleo(world, "cleo");
    const int id = ann.Found("灯塔");
    CHECK(ann.data.me->moon == 0);

    std::vector<GuildApplyStatus> told;
    bob.subjects.guildApplyAddSubject.Listen(
        bob.guild, [&](const GuildApply& apply) { told.push_back(apply.status); });
    bob.Await(bob.guild.GuildApplyCreateByIdAsync(id));
    CHECK(told == std::vector{GuildApplyStatus::Pending});
    cleo.Await(cleo.guild.GuildApplyDirectlyByNiceId(ann.Mine().guild.niceId));
    CHECK(cleo.Told() == "已申请");
    for (const GuildApplyDetail& apply : ann.Applications())
        CHECK(ann.Await(ann.guild.GuildApplyApproveAsync(apply)) == GuildApplyStatus::Approved);
    CHECK(ann.Mine().members.size() == 3);

    for (Guildsman* member : {&bob, &cleo}) member->HearOfGuild();
    ann.Await(ann.guild.GuildUpdateAsync(GuildService::Field::Announce, "早安"));
    CHECK(ann.Await(ann.guild.GuildLeaderTransfer(bob.Id())));
    CHECK(RoleIn(*ann.data.me, ann.Mine().guild) == GuildRole::Member);
    bob.Await(bob.guild.RefreshMyGuildAsync());
    bob.Settle();
    CHECK(RoleIn(*bob.data.me, bob.Mine().guild) == GuildRole::Leader);
    CHECK(AmIOwner(*bob.data.me, *bob.data.me->guild.Get()));
    CHECK(bob.Mine().guild.announce == "早安");

    CHECK(bob.Await(bob.guild.GuildKickMemberAsync(id, cleo.Id())));
    CHECK(bob.Mine().members.size() == 2);
    const auto& prefs = cleo.app.Get<GPlayerPrefs>();
    prefs.SetGroupNotificationEnabled(std::to_string(id), false);
    cleo.guild.newApplyCount.Set(3);
    cleo.guild.pkUnreadCount.Set(2);
    cleo.Await(cleo.guild.RefreshMyGuildAsync());  // without a notice from the server
    cleo.Settle();
    CHECK(!cleo.data.me->guild.Get());
    CHECK(cleo.guild.CountPending(world.server.clock.Now()) == 0);
    CHECK(cleo.Mine() == GuildDetail{});
    // Reset to the default, in case the player joins this guild again.
    CHECK(prefs.GetGroupNotificationEnabled(std::to_string(id)));

    CHECK(ann.Await(ann.guild.GuildExitAsync(id)));
    CHECK(ann.Mine() == GuildDetail{});
    CHECK(bob.Await(bob.guild.GuildDisbandAsync(id)));
    bob.Settle();
    CHECK(!bob.data.me->guild.Get());
}

TEST_CASE("a refused guild request shows its reason and undoes the shown change") {
    World world;
    Guildsman ann(world, "ann"), bob(world, "bob"), cleo(world, "cleo");
    const int id = ann.Found("灯塔"), other = bob.Found("小岛");
    GuildApplyStatus status{};
    cleo.subjects.guildApplyAddSubject.Listen(
        cleo.guild, [&](const GuildApply& apply) { status = apply.status; });
    const auto apply = [&](Guildsman& player, int guild) {
        player.screen.toasts.clear();
        player.Await(player.guild.GuildApplyCreateByIdAsync(guild));
        return player.Told();
    };
    CHECK(apply(cleo, id) == "");
    CHECK(apply(cleo, id) == "已经申请啦");
    CHECK(status == GuildApplyStatus::Pending);
    CHECK(apply(cleo, 999) == "公会不见了……");
    CHECK(status == GuildApplyStatus::None);
    cleo.Await(cleo.guild.GuildApplyDirectlyByNiceId(ann.Mine().guild.niceId));
    // The server already has this application, for example after a lost response.
    CHECK(status == GuildApplyStatus::Pending);
    bob.account.UpdateConfirmed(
        [](StructMe& me) { me.guild.reset(); });  // as if a notice about the guild was lost
    CHECK(apply(bob, id) == "已经有所属公会了……");
    bob.Settle();
    CHECK(bob.data.me->guild.Get()->id == other);

    ann.Await(ann.guild.GuildUpdateAsync(GuildService::Field::Name, "小岛"));
    CHECK(ann.Told() == "公会名称已经被使用了……");
    CHECK(ann.Mine().guild.name == "灯塔");
    ann.Await(ann.guild.GuildUpdateAsync(GuildService::Field::Name, "<size=90>"));
    CHECK(ann.Told() == "内容提交失败，请重试。");
    ann.Await(ann.guild.GuildUpdateAsync(GuildService::Field::Announce, std::string(500, 'a')));
    CHECK(ann.Told() == "公会公告更新失败，请稍后再试！");
    CHECK(ann.Mine().guild.announce.empty());
    ann.Await(ann.guild.GuildLeaderTransfer(bob.Id()));
    CHECK(ann.Told() == "转让会长遇到了一些问题……");
    CHECK(!ann.Await(ann.guild.GuildKickMemberAsync(other, bob.Id())));
    CHECK(ann.Told() == "网络连接坏了……");

    const std::vector<GuildApplyDetail> applications = ann.Applications();
    std::vector<std::unique_ptr<TestPlayer>> crowd;
    for (int i = 0; i < maxGuildMembers - 1; ++i) {
        TestPlayer& one =
            *crowd.emplace_back(std::make_unique<TestPlayer>(world, "crowd" + std::to_string(i)));
        const GuildApply application = one.Get(GuildApplyCreateRequest{id}).guildApply;
        CHECK(ann.Await(ann.guild.GuildApplyApproveAsync({application, {.user = one.id}})) ==
              GuildApplyStatus::Approved);
    }
    CHECK(ann.Await(ann.guild.GuildApplyApproveAsync(applications.at(0))) ==
          GuildApplyStatus::Pending);
    CHECK(ann.Told() == "公会成员已达上限……");
    CHECK(apply(cleo, id) == "公会已经满了……");
    CHECK(bob.Await(bob.guild.GuildApplyApproveAsync(applications.at(0))) ==
          GuildApplyStatus::None);
}

TEST_CASE("a player can send 50 guild applications in a game day") {
    World world;
    Guildsman ann(world, "ann"), bob(world, "bob");
    const int id = ann.Found("灯塔");
    bob.Await(bob.guild.GuildApplyCreateByIdAsync(id));
    CHECK(bob.prefs.guildApplyCount.Get() == 1);
    bob.prefs.guildApplyCount.Set(50);
    bob.Await(bob.guild.GuildApplyCreateByIdAsync(id));
    CHECK(bob.Told() == "每天最多只能申请 50 次……");
    bob.prefs.guildApplyDate.Set("2020-01-01 12:00:00");
    bob.Await(bob.guild.GuildApplyCreateByIdAsync(id));
    CHECK(bob.Told() == "已经申请啦");  // the request was sent again
}

TEST_CASE("a late response about an old guild is ignored, and a disbanded guild is removed") {
    World world;
    Guildsman ann(world, "ann"), bob(world, "bob");
    const int id = ann.Found("灯塔"), other = bob.Found("小岛");
    ann.account.UpdateConfirmed([](MyAccount& me) { me.myGuild.reset(); });
    Task<bool> overtaken = ann.guild.RefreshMyGuildAsync(),
               newest = ann.guild.RefreshMyGuildAsync();
    ann.Await(std::move(overtaken));
    CHECK(ann.Mine().guild.id == id);

    Task<bool> older = ann.guild.RefreshMyGuildAsync();
    ann.account.UpdateConfirmed([&](StructMe& me) { me.guild = Guild{.id = other}; });
    ann.account.UpdateConfirmed([](StructMe& me) { me.guild.reset(); });
    ann.Await(ann.guild.RefreshMyGuildAsync());
    ann.Await(std::move(older));
    CHECK(ann.Mine() == GuildDetail{});

    TestPlayer also(world, "bob", KeepName{});
    CHECK(also.Refusal(GuildDisbandRequest{other}) == "");
    bob.Await(bob.guild.RefreshMyGuildAsync());
    bob.Settle();
    CHECK(!bob.data.me->guild.Get());

    // The player joins a guild while the server does not respond. The guild's data is then unknown,
    // not empty.
    bob.account.UpdateConfirmed([&](StructMe& me) { me.guild = Guild{.id = id}; });
    bob.api.timeout = 0.1;
    bob.besides = [] {};
    bob.Await(bob.guild.RefreshMyGuildAsync());
    CHECK(!bob.data.account.Get().myGuild);
}

TEST_CASE("without a connection, a guild request fails after a single timeout") {
    World world;
    BadLine line(world);
    PhonePlayer ann(world, "ann", &line.port);
    ann.api.timeout = 1;
    ann.account.UpdateConfirmed([](StructMe& me) { me.guild = Guild{.id = 1}; });
    line.usual = Always(Fate::IsLost);
    const std::function<Task<bool>()> deeds[] = {
        [&] { return ann.guild.GuildKickMemberAsync(1, 7); },
        [&] { return ann.guild.GuildLeaderTransfer(7); },
        [&] {
            Task<bool> looking = ann.guild.RefreshMyGuildAsync();
            for (int frame = 0; frame < 50; ++frame) ann.Frame();
            (void)ann.guild.RefreshMyGuildAsync();  // like a screen that opens in the meantime
            return looking;
        },
    };
    for (const auto& ask : deeds) {
        const double now = ann.app.loop.clock.realTime;
        CHECK(!ann.Await(ask()));
        CHECK(ann.app.loop.clock.realTime < now + 1.5 * ann.api.timeout);
    }
    CHECK(ann.screen.toasts ==
          std::vector<std::string>{"网络连接坏了……", "转让会长遇到了一些问题……"});
}

TEST_CASE("a leader's changes to the guild are shown even if the responses are lost") {
    World world;
    BadLine line(world);
    Guildsman ann(world, "ann", &line.port), bob(world, "bob"), cleo(world, "cleo");
    ann.api.timeout = 1;
    const int id = ann.Found("灯塔");
    for (Guildsman* one : {&bob, &cleo}) one->Await(one->guild.GuildApplyCreateByIdAsync(id));
    const auto unheard = [&](auto asked) {
        line.usual = Always(Fate::LosesAnswer);
        ann.Await(std::move(asked));
        line.usual = Always(Fate::Arrives);
        ann.Settle();
    };
    for (const GuildApplyDetail& apply : ann.Applications())
        unheard(ann.guild.GuildApplyApproveAsync(apply));
    CHECK(ann.Mine().members.size() == 3);
    unheard(ann.guild.GuildKickMemberAsync(id, bob.Id()));
    CHECK(ann.Mine().members.size() == 2);
    unheard(ann.guild.GuildLeaderTransfer(cleo.Id()));
    CHECK(ann.Mine().guild.user == cleo.Id());
}

TEST_CASE("each guild member has one gift a day, and a second one with the monthly card") {
    World world;
    Guildsman ann(world, "ann"), bob(world, "bob");
    const int id = ann.Found("灯塔");
    const auto take = [&](int index) {
        ann.screen.toasts.clear();
        const ChestToOpen gift{GachaType::GUILD_DAILY, index, false, id};
        return ann.Await(OpenChest(ann.app, gift)) ? "" : ann.Told();
    };
    CHECK(take(1) == "新成员第二天才能领……");
    CHECK(take(0) == "公会月卡过期了……");
    for (int today = 1; today <= 7; ++today) {
        CAPTURE(today);
        world.server.MoveClock(day);
        const std::int64_t now = world.server.clock.Now();
        if (today == 3)
            world.server.database.Execute("UPDATE guild SET cardExpiredAt = ?, lastCardAt = ?",
                                          now + 3 * day - 1, now);
        ann.Await(ann.guild.RefreshMyGuildAsync());
        const bool hasCard = today >= 3 && today < 6;
        CHECK(ann.guild.CountGifts(now) == 1 + hasCard);
        CHECK(take(1) == "");
        CHECK(take(1) == "已经领过了……");
        CHECK(take(0) == (hasCard ? "" : "公会月卡过期了……"));
        ann.Await(ann.guild.RefreshMyGuildAsync());
        CHECK(ann.guild.CountGifts(now) == 0);
    }
}
