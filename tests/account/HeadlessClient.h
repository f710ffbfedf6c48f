#pragma once
#include <chrono>
#include <thread>

#include "engine/core/ResourceFolder.h"
#include "engine/core/Settings.h"
#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/Tables.h"
#include "game/guild/GuildService.h"
#include "game/ranks/SeasonalRankService.h"
#include "tests/TestFolder.h"

inline const Tables& AllTables() {
    static const Tables tables(ResourceFolder());
    return tables;
}

// A client without a window and sound. It records the messages that the player would see.
struct HeadlessClient {
    struct MessageRecorder : MessageDisplay {
        void Toast(std::string_view text) override { toasts.emplace_back(text); }
        void HideToast() override {}
        void Alert(std::string_view text) override { toasts.emplace_back(text); }
        void ShowLoading(std::string_view) override { isLoading = true; }
        void HideLoading() override { isLoading = false; }

        std::vector<std::string> toasts;
        bool isLoading = false;
    };

    // Pass the folder of an earlier client to simulate a restart of the app with its stored data.
    explicit HeadlessClient(std::string host, std::shared_ptr<const TestFolder> storageFolder =
                                                  std::make_shared<TestFolder>())
        : storageFolder(std::move(storageFolder)), api(app.Provide<Api>(app, std::move(host))) {}

    template <class T>
    T Await(Task<T> work) {
        while (!work.IsDone()) Frame();
        return work.Result();
    }
    void Frame() {
        app.RunFrame();
        runAfterFrame();
    }

    std::function<void()> runAfterFrame = [] {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    const std::shared_ptr<const TestFolder> storageFolder;
    const TestFolder& folder = *storageFolder;
    App app;
    MessageRecorder& shownMessages =
        static_cast<MessageRecorder&>(app.Provide<MessageDisplay, MessageRecorder>());
    Data& data = app.Provide<Data>();
    Storage& storage = app.Provide<Storage>(folder.path, app.log);
    GPlayerPrefs& prefs = app.Provide<GPlayerPrefs>(storage, data);
    WallClock& time = app.Provide<WallClock>();
    Web& web = app.Provide<Web>(app);
    Tables& tables = app.Provide<Tables>(AllTables());
    Api& api;
    Account& account = app.Provide<Account>(app);
    GuildService& guild = app.Provide<GuildService>(app);
    SeasonalRankService& season = app.Provide<SeasonalRankService>(app);
};
