#include "bench/BenchmarkReport.h"
#include "bench/Benchmarks.h"
#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "engine/records/Csv.h"
#include "engine/records/Json.h"
#include "game/data/EquipmentRows.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"

// Returns an account with far more items than the game has.
static std::string MakeLargeAccount() {
    StructMe me;
    for (int i = 0; i < 1800; ++i)
        me.item.push_back({.itemId = i, .count = i % 40, .gems = {1, 2, 3}, .gemsD = {0, 0, 12}});
    return records::ToJson(me);
}

static void BenchAccountSerialization(BenchmarkReport& report) {
    const std::string account = MakeLargeAccount();
    StructMe me;
    const double readTime = MeasureBestTime([&] { me = records::FromJson<StructMe>(account); });
    const std::string size = std::to_string(account.size() / 1000) + " KB";
    report.ExpectAtMost("reading an account of " + size + " of JSON", readTime, 2, "ms");
    report.ExpectAtMost("writing the same account", MeasureBestTime([&] { records::ToJson(me); }),
                        2, "ms");
}

static void BenchEquipment(BenchmarkReport& report) {
    std::vector<std::string> texts, warnings;
    for (const char* name : {"Head", "Top", "Bottom", "Weapon", "Jewelry", "Ring", "Pet", "Mount"})
        texts.push_back(
            GetFileContent(ResourceFolder() / "CSV" / (std::string(name) + "-Main.csv")));
    std::size_t rows = 0;
    const double time = MeasureBestTime([&] {
        rows = 0;
        for (const std::string& text : texts)
            rows += records::ReadCsv<LookMeta>(text, "equipment", warnings).size();
    });
    report.ExpectAtMost("reading " + std::to_string(rows) + " rows of equipment", time, 5, "ms");
}

void BenchSerialization(BenchmarkReport& report) {
    BenchAccountSerialization(report);
    BenchEquipment(report);
    report.ExpectAtMost("loading all tables",
                        MeasureBestTime([] { Tables tables(ResourceFolder()); }), 500, "ms");
}
