#include <doctest/doctest.h>

#include "engine/core/Files.h"
#include "engine/records/Json.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/BattleSign.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/account/requests/InviteRequests.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/SignInRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/AppVersion.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/equipment/EquipmentChanges.h"
#include "tests/account/HeadlessClient.h"
#include "tests/web/CannedServer.h"

TEST_CASE(
    "the client recognises whether a request was accepted, refused or got no valid response") {
    const std::string success =
        CannedServer::MakeResponse(R"({"code":200,"data":{"content":"7"}})");
    struct {
        const char* caseDescription;
        std::string response;
        RequestStatus status;
        std::string message = "", content = "";
    } cases[] = {
        {"answered", success, RequestStatus::Ok, "", "7"},
        {"without data", CannedServer::MakeResponse(R"({"code":200})"), RequestStatus::Ok},
        {"refused", CannedServer::MakeResponse(R"({"code":400,"message":"Existed","data":[]})"),
         RequestStatus::Refused, "Existed"},
        {"refused with an error status",
         CannedServer::MakeResponse(R"({"code":403,"message":"No"})", "403 Forbidden"),
         RequestStatus::Refused, "No"},
        {"a page of another server", CannedServer::MakeResponse("<html>", "502 Bad"),
         RequestStatus::NoResponse},
        {"data of another type",
         CannedServer::MakeResponse(R"({"code":200,"data":{"content":[]}})"),
         RequestStatus::NoResponse},
        {"empty", CannedServer::MakeResponse(""), RequestStatus::NoResponse},
        {"null", CannedServer::MakeResponse("null"), RequestStatus::NoResponse},
        {"truncated", success.substr(0, success.size() - 5) + "...", RequestStatus::NoResponse},
        {"connection closed", CannedServer::closeWithoutResponse, RequestStatus::NoResponse},
        {"timeout", CannedServer::neverRespond, RequestStatus::NoResponse},
    };
    for (const auto& testCase : cases) {
        CAPTURE(testCase.caseDescription);
        CannedServer server({testCase.response});
        HeadlessClient phone(server.Address());
        if (testCase.status == RequestStatus::NoResponse) phone.api.timeout = 0.3;
        const Response<BasicClass> response = phone.Await(phone.api.Call<DownloadRequest>());
        CHECK(response.status == testCase.status);
        CHECK(response.message == testCase.message);
        CHECK(response.data.content == testCase.content);
    }
}

TEST_CASE("a wrong address of the game server is logged once, but a lost connection is not") {
    CannedServer otherServer({CannedServer::MakeResponse("<html>")});
    CannedServer gameServer({CannedServer::MakeResponse(R"({"code":200})")});
    const struct {
        std::string address, problem;
        bool isSignedIn = false;
    } cases[] = {
        {"http://127.0.0.1:1", "http://127.0.0.1:1: Failed to connect"},
        {otherServer.Address(), "not from a game server"},
        {gameServer.Address(), ""},
        // The chat has an Api of its own, whose first request can meet a lost connection.
        {"http://127.0.0.1:1", "", true},
    };
    for (const auto& [address, problem, isSignedIn] : cases) {
        HeadlessClient phone(address);
        if (isSignedIn) phone.data.me = std::make_shared<StructUser>();
        std::string log;
        phone.app.log.writeLine = [&](std::string_view line) { log += std::string(line) + "\n"; };
        phone.api.timeout = 0.3;
        for (int i = 0; i < 3; ++i) (void)phone.Await(phone.api.PostAsync(DownloadRequest{}));
        CAPTURE(log);
        CHECK(std::ranges::count(log, '\n') == (problem.empty() ? 0 : 1));
        CHECK(log.find(problem) != log.npos);
    }
}

TEST_CASE("real names and identity card numbers are not stored or logged on the phone") {
    const std::string responses[] = {
        CannedServer::MakeResponse(R"({"code":200})"),
        CannedServer::MakeResponse(R"({"code":400,"message":"IsMinor"})"),
        CannedServer::closeWithoutResponse};
    for (const std::string& response : responses) {
        CannedServer server({response});
        HeadlessClient phone(server.Address());
        std::string output;
        phone.app.log.logLevel = LogLevel::Debug;
        phone.app.log.writeLine = [&](std::string_view line) { output += line; };
        (void)phone.Await(phone.api.Call<WelcomeRealNameRequest>("Wang", "110105199003070025"));
        CHECK(!output.empty());
        phone.storage.SetInt("any", 1);
        output += GetFileContent(phone.folder.path / "StoredValues.txt");
        CHECK(output.find("Wang") == output.npos);
        CHECK(output.find("110105") == output.npos);
    }
}

TEST_CASE("requests send the stored token, except the sign-in") {
    const std::string success = CannedServer::MakeResponse(R"({"code":200})");
    CannedServer server({success, success, success});
    HeadlessClient phone(server.Address());
    (void)phone.Await(phone.api.Call<DiffuseHistoryRequest>());
    phone.storage.SetString("token", "abc");
    (void)phone.Await(phone.api.Call<DiffuseHistoryRequest>());
    const Response<LoginData> login = phone.Await(phone.api.Login(LoginType::QQ, "ann", "proof"));
    CHECK(login.status == RequestStatus::NoResponse);  // because the response has no token

    const std::vector<std::string> requests = server.ReceivedRequests();
    CHECK(requests[0].find("\r\nauthorization: Bearer \r\n") != std::string::npos);
    CHECK(requests[1].find("\r\nauthorization: Bearer abc\r\n") != std::string::npos);
    CHECK(requests[2].find("authorization") == std::string::npos);
    CHECK(requests[2].ends_with("openId=ann&token=proof&type=qq"));
}

TEST_CASE("requests leave out optional fields that are not set") {
    using SendFunction = std::function<void(Api&)>;
    struct {
        SendFunction sendRequest;
        std::string path, expectedForm;
    } cases[] = {
        {[](Api& api) { (void)api.GetUserListAsync(UserList::MeLike, 20); }, "like/melike",
         "offset=20"},
        {[](Api& api) { (void)api.GetUserListAsync(FriendsVsType::LikeMe, 0); }, "like/likeme",
         "offset=0"},
        {[](Api& api) { (void)api.Rank(0, true); }, "rank", "page=0&city=32"},
        {[](Api& api) { (void)api.Rank(0, false); }, "rank", "page=0"},
        {[](Api& api) { (void)api.Call<WechatCardPrepayRequest>(); }, "pay/wechat/card", ""},
        {[](Api& api) { (void)api.Call<EquipRequest>(17, 3, 2, 2); }, "item",
         "itemEquip=17&type=3&version=2&scheme=2"},
        {[](Api& api) { (void)api.Call<AttachOrReplaceGemRequest>(17, 0, 5, 2); }, "item/gem/inlay",
         "item=17&type=0&gem=5&scheme=2"},
        {[](Api& api) { (void)api.Call<AttachOrReplaceGemRequest>(17, 0, 5, 2, 0, 7); },
         "item/gem/inlay", "item=17&type=0&gem=5&scheme=2&position=0&oldGemId=7"},
        {[](Api& api) {
             (void)api.Call<UpdateEnhanceTreasuresRequest>(std::vector<TreasureItem>{{5, 3}});
         },
         "pvp/treasures/update", "treasures=%5B%7B%22ID%22%3A5%2C%22Tag2%22%3A3%7D%5D"},
        {[](Api& api) { (void)api.Call<GuildCreateRequest>("星", std::nullopt, "a"); },
         "guild/create", "guildName=%E6%98%9F&guildAvatar=a&version=1"},
        {[](Api& api) {
             (void)api.Call<GuildPkDefenceSetRequest>(std::vector<std::int32_t>{12, 7, 30});
         },
         "guild/war/defense/set", "members=12%2B7%2B30"},
        {[](Api& api) { (void)api.Call<CheckMessageRequest>(3, std::nullopt, ""); },
         "im/message/check", "toUserId=3&content=&platform=0"},
    };
    CannedServer server({});
    HeadlessClient phone(server.Address());
    phone.data.me = std::make_shared<StructUser>();
    phone.data.me->profile.city = 3205;
    // This must not send a request, because the server has no list of this type.
    (void)phone.api.GetUserListAsync(FriendsVsType::Invite, 0);
    for (const auto& testCase : cases) {
        const std::size_t requestsBefore = server.ReceivedRequests().size();
        testCase.sendRequest(phone.api);
        while (server.ReceivedRequests().size() == requestsBefore) phone.Frame();
        const std::string request = server.ReceivedRequests().back();
        CHECK(request.substr(0, request.find(" HTTP")) == "POST /api/" + testCase.path);
        const std::string requestIdField = testCase.expectedForm.empty() ? "deed=" : "&deed=";
        CHECK(request.find("\r\n\r\n" + testCase.expectedForm + requestIdField) !=
              std::string::npos);
    }
}

TEST_CASE("a like is sent, and its error is shown, even if the player has closed the screen") {
    CannedServer server({CannedServer::MakeResponse(R"({"code":400,"message":"Existed"})"),
                         CannedServer::MakeResponse(R"({"code":400,"message":"NoUserExisted"})")});
    HeadlessClient phone(server.Address());
    Object& screen = phone.app.root.AddChild("screen");
    phone.app.loop.Run(screen, [](Api& api) -> Task<> { (void)co_await api.Like(7); }(phone.api));
    screen.Destroy();
    while (phone.shownMessages.toasts.empty()) phone.Frame();
    CHECK(phone.shownMessages.toasts[0] == "已经赞过了……");
    CHECK(server.ReceivedRequests().at(0).find("\r\n\r\ntoUserId=7&") != std::string::npos);
    (void)phone.api.Like(70'000);
    while (phone.shownMessages.toasts.size() < 2) phone.Frame();
    CHECK(phone.shownMessages.toasts[1] == "没有这个玩家……");
}

TEST_CASE(
    "unsent changes of a player who signs out are not sent for the next player on the phone") {
    const std::string success = CannedServer::MakeResponse(R"({"code":200})");
    CannedServer server({success, success});
    HeadlessClient phone(server.Address());
    const auto equip = [&](int itemId) {
        (void)phone.account.ExecuteOptimistic(EquipRequest{itemId, int(ItemType::WEAPON)});
    };
    phone.data.me = std::make_shared<StructUser>();
    equip(17);
    equip(18);
    phone.api.Logout();
    phone.data.me = std::make_shared<StructUser>();
    equip(19);
    while (server.ReceivedRequests().size() < 2) phone.Frame();
    CHECK(server.ReceivedRequests()[0].find("itemEquip=17") != std::string::npos);
    CHECK(server.ReceivedRequests()[1].find("itemEquip=19") != std::string::npos);
}

TEST_CASE("a failed purchase is not repeated for the next player who signs in") {
    CannedServer server(
        {CannedServer::closeWithoutResponse, CannedServer::MakeResponse(R"({"code":200})")});
    HeadlessClient phone(server.Address());
    phone.storage.SetString("token", "ann's");
    auto purchase = phone.api.Call<BuyStarRequest>(0);
    while (server.ReceivedRequests().empty()) phone.Frame();
    phone.api.Logout();
    phone.storage.SetString("token", "bob's");
    CHECK(!phone.Await(std::move(purchase)));
    CHECK(server.ReceivedRequests().size() == 1);
}

TEST_CASE(
    "a purchase without a response is repeated for up to half an hour, even after the app was in "
    "the background") {
    // After an hour, the server may have deleted its stored response.
    for (const int minutes : {1, 60}) {
        CAPTURE(minutes);
        CannedServer server(
            {CannedServer::closeWithoutResponse, CannedServer::MakeResponse(R"({"code":200})")});
        HeadlessClient phone(server.Address());
        auto purchase = phone.api.Call<BuyStarRequest>(0);
        while (server.ReceivedRequests().empty()) phone.Frame();
        phone.app.RunFrame(40);
        phone.time.SyncToServerTime(phone.time.Now() + 60 * minutes);
        CHECK(bool(phone.Await(std::move(purchase))) == (minutes < 60));
    }
}

TEST_CASE(
    "background requests are repeated in order until they arrive, but not after the player has "
    "signed out") {
    const std::string noResponse = CannedServer::closeWithoutResponse,
                      done = CannedServer::MakeResponse(R"({"code":200})");
    CannedServer server({noResponse, CannedServer::MakeResponse("<html>"),
                         CannedServer::MakeResponse(R"({"code":429,"message":"TooManyRequests"})"),
                         done, CannedServer::MakeResponse(R"({"code":400,"message":"NoFriend"})"),
                         noResponse, noResponse});
    HeadlessClient phone(server.Address());
    phone.storage.SetString("token", "ann's");
    for (const int user : {1, 2, 3}) phone.api.SendInBackground<PushRequest>(user);
    while (server.ReceivedRequests().size() < 6) phone.Frame();
    phone.api.Logout();
    phone.storage.SetString("token", "bob's");
    // This request is not repeated if it fails, because the player may no longer be busy then.
    phone.api.SendInBackground<InviteBusyRequest>(4);
    const double end = phone.app.loop.clock.realTime + 10;
    while (phone.app.loop.clock.realTime < end) phone.Frame();

    std::string receivedIds;
    for (const std::string& request : server.ReceivedRequests())
        receivedIds += request[request.find("Id=") + 3];
    CHECK(receivedIds == "1111234");
    CHECK(phone.shownMessages.toasts.empty());
}

TEST_CASE(
    "the game server can set the client's clock in developer builds, but not in release builds") {
    const std::string response =
        CannedServer::MakeResponse("", "200 OK", "Date: Sun, 06 Nov 2044 08:49:37 GMT\r\n");
    for (const bool isProduction : {false, true}) {
        CannedServer server({response});
        HeadlessClient phone(server.Address());
        phone.data.isProduction = isProduction;
        (void)phone.Await(phone.api.Call<DownloadRequest>());
        CHECK((phone.time.Now() / 60 == 2362034977 / 60) != isProduction);
    }
}

TEST_CASE("battle results are signed with SHA-256") {
    // The expected hash was computed with another program: printf %s … | sha256sum
    const std::string signedState = records::ToJson(ResultStateReq{"1+2", "", "95", "他\n"});
    CHECK(signedState == R"({"attribute":"1+2","treasure":"","time":"95","boss":"他\n"})");
    CHECK(SignBattleResult("token", signedState, "salted", 1001, {3000, -2}) ==
          "0be312afdbfba0d97a0d2276d961dbe293a9f21ea829dc599d638a5ff2b46864");
}

TEST_CASE("a player is signed out if the server refuses the token, but not after a server error") {
    struct {
        const char* caseDescription;
        std::string response;
        bool staysSignedIn, isAccountLoaded;
    } cases[] = {
        {"loaded",
         CannedServer::MakeResponse(R"({"code":200,"data":{"profile":{"user":7,"welcome":4}}})"),
         true, true},
        {"refused token", CannedServer::MakeResponse(R"({"code":401,"message":"NotSignedIn"})"),
         false, false},
        {"server error", CannedServer::MakeResponse(R"({"code":500,"message":"ServerFault"})"),
         true, false},
        {"no account", CannedServer::MakeResponse(R"({"code":200})"), true, false},
        {"no response", CannedServer::neverRespond, true, false},
    };
    for (const auto& testCase : cases) {
        CAPTURE(testCase.caseDescription);
        CannedServer server({testCase.response});
        HeadlessClient phone(server.Address());
        if (testCase.response == CannedServer::neverRespond) phone.api.timeout = 0.3;
        phone.storage.SetString("token", "abc");
        CHECK(bool(phone.Await(phone.account.InfoMe())) == testCase.isAccountLoaded);
        CHECK(phone.storage.HasKey("token") == testCase.staysSignedIn);
        CHECK(bool(phone.data.me) == testCase.isAccountLoaded);
        CHECK(phone.shownMessages.toasts.size() == (testCase.isAccountLoaded ? 0 : 1));
    }
}

TEST_CASE("the loading overlay closes after the timeout, and an error is shown") {
    const std::pair<std::string, const char*> cases[] = {
        {CannedServer::MakeResponse(R"({"code":400,"message":"NoValidP2"})"), "小队人满了……"},
        {CannedServer::MakeResponse("<html>"), "加入遇到了一些问题……"},
        {CannedServer::closeWithoutResponse, "加入遇到了一些问题……"},
    };
    for (const auto& [sent, words] : cases) {
        CannedServer server({sent});
        HeadlessClient phone(server.Address());
        phone.api.timeout = 0.5;
        phone.data.me = std::make_shared<StructUser>();
        Task<Response<InviteAcceptModel>> acceptance = phone.api.InviteAccept("7", "12");
        CHECK(phone.shownMessages.isLoading);
        CHECK(!phone.Await(std::move(acceptance)));
        CHECK(!phone.shownMessages.isLoading);
        CHECK(phone.app.loop.clock.realTime < 2);
        CHECK(phone.shownMessages.toasts == std::vector<std::string>{words});
    }
}

TEST_CASE("a duel's result is stored until the game server accepts or refuses it") {
    const std::pair<std::string, bool> cases[] = {
        {R"({"code":200,"data":{"HasWin":true,"Medal":3,"Score":17}})", false},
        {R"({"code":400,"message":"AlreadyHasResultWin"})", false},
        {R"({"code":401,"message":"NotSignedIn"})", true},
        {R"({"code":429,"message":"TooManyRequests"})", true},
        {R"({"code":500,"message":"ServerFault"})", true},
        {"<html>", true},
    };
    for (const auto& [answer, isKept] : cases) {
        CAPTURE(answer);
        CannedServer server({CannedServer::MakeResponse(answer)});
        HeadlessClient phone(server.Address());
        const Settings settings{phone.folder.Write("Settings.txt", "BattleSalt = abcdef\n"), {}};
        phone.app.Provide<Settings>(settings);  // contains the key that signs the report
        phone.data.me = std::make_shared<StructUser>();
        phone.prefs.unconfirmedDuelReport.Set(
            records::ToJson(DuelReport{.enemy = 7, .hasWon = true}));
        const auto firstResponse = phone.Await(phone.season.SendPendingResult());
        CHECK(phone.prefs.unconfirmedDuelReport.Get().empty() != isKept);
        if (isKept) continue;
        // The second call returns the first response again.
        const auto secondResponse = phone.Await(phone.season.SendPendingResult());
        CHECK(secondResponse.message == firstResponse.message);
        CHECK(secondResponse.data.score == firstResponse.data.score);
    }
}

TEST_CASE("if data is requested again while it is being loaded, it is loaded once more") {
    for (const RequestStatus status : {RequestStatus::Ok, RequestStatus::Refused}) {
        CAPTURE(int(status));
        HeadlessClient phone("");
        phone.account.SetAccount({});
        int attempts = 0;
        const auto fetchData = [](App& app, int& attempts,
                                  RequestStatus status) -> Task<RequestStatus> {
            ++attempts;
            co_await NextFrame(app.loop);
            co_return status;
        };
        Reloader reloader(phone.app, [&] { return fetchData(phone.app, attempts, status); });
        reloader.Request();
        reloader.Request();
        while (!reloader.IsIdle()) phone.Frame();
        CHECK(attempts == 2);
    }
}
