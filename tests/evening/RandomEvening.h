#pragma once
#include "tests/evening/SimulatedServer.h"

struct RandomEvening;

// Something that players buy or claim. They repeat the attempt until it succeeds, and must then
// have got it exactly once.
struct RewardGoal {
    const char* name;
    int maxAchievedCount;                    // for each player in an evening
    int itemCount;                           // number of items in a chest; 0 if this is not a chest
    int (*count)(const StructMe&);           // how often the player has got the reward
    Task<bool> (*tryToAchieve)(TestPhone&);  // returns false if the attempt has failed
};
extern const std::vector<RewardGoal> goals;

// A player who does random things. The player has two phones, but uses one at a time.
struct RandomPlayer {
    RandomPlayer(RandomEvening& evening, const std::string& name);
    void OpenApp();
    void ViewNewItems();
    void CloseApp();  // stops using this phone: closes the app, or takes the other phone
    bool IsInBattle() const { return phone && phone->IsInBattle(); }
    bool HasCompanion() const;

    // CloseApp cancels these coroutines. Signing out cancels PursueGoal and BuyProduct, too.
    Task<> PlayGame();
    Task<> FinishBattle();
    Task<> PursueGoal();
    Task<> BuyProduct();
    Task<> SimulatePayment(std::string order, int responseId);  // acts as the payment app
    const char* StartRandomActivity(RandomPlayer& other);       // returns its name, or null

    RandomEvening& evening;
    const std::string name;
    const int id;
    FakeConnection connection;
    std::shared_ptr<const TestFolder> phoneFolder = std::make_shared<TestFolder>(),
                                      otherPhoneFolder = std::make_shared<TestFolder>();
    std::unique_ptr<TestPhone> phone{}, otherPhone{};  // null while the app is closed
    struct ActionCoroutines : WeakRefTarget {};
    std::optional<ActionCoroutines> actions{};  // owns the coroutines PlayGame and SimulatePayment
    double appClosedUntil = 0;
    double battleTimeoutAt = -60;  // when a request about a battle has last timed out

    const RewardGoal* goal = nullptr;  // kept until it is achieved, even if the app is closed
    std::map<const RewardGoal*, int> achievedCounts{};
    int viewedItemCount = 0;  // number of items from chests that the player was shown
    // Whether the app may have had something to show when the player closed it or signed out.
    bool mayHaveMissedAnnouncements = false;

    struct Payment {
        const IapProduct* product;
        std::string order;  // number of the order
        double serverNotifiedAt;
        bool isServerNotifiedLate;  // the player may then order the product again
        // Storage of the phone on which the product was ordered.
        std::shared_ptr<const TestFolder> phoneFolder;
    };
    std::vector<Payment> payments{};
    std::map<const IapProduct*, int> announcedPurchaseCounts{};
    int refundCount = 0, announcedRefundCount = 0;
    int orderCount = 0;  // orders that were passed to the payment app
    // Which of these orders the payment app shows, counted from 1; 0 if it is not open.
    int orderInPaymentApp = 0;

    struct ShownValue {
        int value = 0, previousValue = 0;
        double valueChangedAt = 0;
    };
    std::map<std::string, ShownValue> shownValues{};
    // Since when each condition has been true, see CheckDuration.
    std::map<std::string, double> activityStartTimes{};
    std::size_t readToastCount = 0;
    double lastActionAt = 0;  // when the player last did something or read a message
};

// Three friends play at the same time. The same seed leads to the same evening.
struct RandomEvening : SimulatedServer {
    RandomEvening(int seed, bool isVerbose);
    void ChooseStartTime(int seed);
    ~RandomEvening() { players.clear(); }
    void Play();
    void Frame();
    double Now() const { return double(frameCount) / 60; }
    void Log(const std::string& text);

    void ReportServerErrors();
    void AddFault(const std::string& fault);
    void CheckShownValues(RandomPlayer& me);
    void CheckDuration(RandomPlayer& me, const std::string& activity, bool isActive,
                       double maxSeconds);
    void CheckCompanion(const RandomPlayer& me);
    const IapProduct* FindOrderedProduct(const std::string& order);
    enum { OrderGranted = 1, OrderRefunded = 2 };  // states of orders in the database
    int GetPaymentState(const RandomPlayer::Payment& payment);
    bool IsPaymentSettled(const RandomPlayer::Payment& payment);
    void CheckFinalState(RandomPlayer& me);
    void CheckThatTeamsCanPlay();

    enum class TestPhase {
        Early,
        Late,  // all connections are good; players finish battles and goals, and cancel searches
        Over   // players start no activities
    };
    TestPhase testPhase = TestPhase::Early;
    // Whether connections are good from the start, not only at the end.
    const bool hasReliableNetwork;
    const bool isVerbose;  // also log all requests and responses
    bool endsGameDay = false;
    double serverRestartedAt = -60;
    // Numbers of paid orders. The key is the latest time at which the game server learns of the
    // payment.
    std::multimap<double, std::string> payments;
    std::list<RandomPlayer> players;
    std::string log, foundFaults;
};
