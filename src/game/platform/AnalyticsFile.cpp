#include "game/platform/AnalyticsFile.h"

#include <ctime>
#include <fstream>

#include "engine/core/Crashes.h"
#include "game/data/GameDay.h"

void AnalyticsFile::WriteEventLine(const std::string& event) const {
    std::ofstream(logFolder / "Analytics.txt", std::ios::app)
        << TimestampToDateTime(std::time(nullptr)) << " " << event << "\n";
}

void AnalyticsFile::Init(const std::string&, const std::string& channel,
                         const std::string& gameVersion, bool) {
    WriteEventLine("start " + channel + " " + gameVersion);
}

void AnalyticsFile::InitCrashReporter() { InstallCrashHandler(logFolder / "Crashes.txt"); }
void AnalyticsFile::SetUser(const std::string& userId) { WriteEventLine("login " + userId); }
void AnalyticsFile::ForgetSignedInUser() { WriteEventLine("logout"); }

void AnalyticsFile::TrackPurchase(const std::string& order, const std::string& product, int fen,
                                  const std::string& payment) {
    WriteEventLine("charge " + order + " " + product + " " + std::to_string(fen) + " " + payment);
}
