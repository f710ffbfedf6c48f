#pragma once
#include <filesystem>

#include "game/platform/Sdks.h"

// Writes to Analytics.txt what a phone would send to the analytics service, with one line for each
// event. Crashes are written to Crashes.txt.
class AnalyticsFile : public AnalyticsSdk {
public:
    explicit AnalyticsFile(std::filesystem::path logFolder) : logFolder(std::move(logFolder)) {}

    void Init(const std::string& clientId, const std::string& channel,
              const std::string& gameVersion, bool isMainland) override;
    void InitCrashReporter() override;
    void SetUser(const std::string& userId) override;
    void ForgetSignedInUser() override;
    void TrackPurchase(const std::string& order, const std::string& product, int fen,
                       const std::string& payment) override;

private:
    void WriteEventLine(const std::string& event) const;

    const std::filesystem::path logFolder;
};
