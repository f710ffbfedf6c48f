#include <doctest/doctest.h>

#include <cstdlib>

#include "engine/core/Archive.h"
#include "engine/core/Files.h"
#include "engine/core/Settings.h"
#include "engine/core/Storage.h"
#include "engine/core/Tokenizer.h"
#include "tests/TestFolder.h"

namespace fs = std::filesystem;

namespace {

std::string ErrorOf(const std::function<void()>& function) {
    try {
        function();
    } catch (const ContentError& error) {
        const std::string text = error.what();
        return text.substr(text.rfind('/', text.find(": ")) + 1);
    }
    return "none";
}

}  // namespace

TEST_CASE(
    "values that the client stores survive a restart, and other users of the computer cannot read "
    "the file") {
    TestFolder folder;
    Logger log;
    const std::string specialText = " two\nlines\\n = ";
    {
        Storage storage(folder.path / "ann", log);
        CHECK(storage.GetInt("music", 1) == 1);
        storage.ApplyInBatch([&] {
            storage.SetInt("music", 0);
            storage.SetString("token", specialText);
        });
        storage.SetString("a key", "");
        storage.SetString("gone", "x");
        storage.DeleteKey("gone");
    }
    Storage storage(folder.path / "ann", log);
    CHECK(storage.GetInt("music", 1) == 0);
    CHECK(storage.GetString("token") == specialText);
    CHECK(storage.HasKey("a key"));
    CHECK(!storage.HasKey("gone"));
    CHECK(storage.GetInt("token", 5) == 5);
    for (const auto& file : fs::directory_iterator(folder.path / "ann")) {
        CHECK(file.path().filename() == "StoredValues.txt");
        CHECK((file.status().permissions() & fs::perms(077)) == fs::perms::none);
    }
}

TEST_CASE("a truncated storage file is renamed, not overwritten") {
    TestFolder folder;
    std::string logText;
    Logger log;
    log.writeLine = [&](std::string_view line) { logText += line; };
    Storage(folder.path, log).SetInt("music", 12);
    const fs::path file = folder.path / "StoredValues.txt";
    const std::string validText = GetFileContent(file);
    for (std::size_t length = 0; length < validText.size(); ++length) {
        folder.Write("StoredValues.txt", validText.substr(0, length));
        logText.clear();
        Storage storage(folder.path, log);
        storage.SetInt("music", 3);
        CHECK(logText.ends_with("the file was renamed to StoredValues.txt.broken" +
                                (length == 0 ? "" : std::to_string(length + 1))));
    }
    CHECK(GetFileContent(folder.path / "StoredValues.txt.broken5") == validText.substr(0, 4));
}

TEST_CASE(
    "environment variables override the settings file, and errors in the file are reported with "
    "their line number") {
    TestFolder folder;
    const fs::path defaultFile = folder.Write("Settings.txt",
                                              "# where\nHost = http://here:80\nPort = 7\n"
                                              "Key = random 6\nSalt = abc\n");
    const fs::path localFile = folder.Write("Local.txt", "Port = 8o\nKey=k=1 \r\n");
    setenv("DREAM_Salt", "of this run", 1);
    const Settings settings(defaultFile, localFile);
    unsetenv("DREAM_Salt");
    CHECK(settings.GetUrl("Host") == "http://here:80");
    CHECK(settings.GetText("Key") == "k=1");
    CHECK(settings.GetText("Salt") == "of this run");
    CHECK(settings.GetPath("Key") == folder.path / "k=1");
    CHECK(settings.GetPath("Salt") == "of this run");
    CHECK(ErrorOf([&] { settings.GetNumber("Port"); }) == "Local.txt:1: Port is not a number");
    CHECK(ErrorOf([&] { settings.GetText("Hots"); }) == "Settings.txt: has no setting Hots");

    const Settings defaultSettings(defaultFile, folder.path / "none");
    CHECK(defaultSettings.GetNumber("Port") == 7);
    CHECK(!defaultSettings.Has("Key"));
    CHECK(
        ErrorOf([&] { defaultSettings.GetText("Key"); }) ==
        "Settings.txt:4: Key has no value; secret keys and certificates are in LocalSettings.txt, "
        "which scripts/build creates");
    CHECK(ErrorOf([&] { defaultSettings.GetUrl("Salt"); }) ==
          "Settings.txt:5: Salt is not an address such as https://host:port");

    folder.Write("Local.txt", "# mine\nPort 8");
    CHECK(ErrorOf([&] { Settings(defaultFile, localFile); }) ==
          "Local.txt:2: is not of the form NAME = VALUE");

    // Two releases use the same file. One of them may not know all settings.
    folder.Write("Local.txt", "Prot = 8\nKey = key.pem");
    fs::create_directory(folder.path / "release");
    fs::create_symlink("../Local.txt", folder.path / "release/Local.txt");
    CHECK(Settings(defaultFile, folder.path / "release/Local.txt").GetPath("Key") ==
          folder.path / "key.pem");
}

TEST_CASE("a text file is read word by word, and error messages contain the line and column") {
    TestFolder folder;
    const fs::path file = folder.Write("box.txt", "# a box\n\nbox 2 -.5 # wide\n\tbox one\n");
    std::vector<double> sizes;
    const std::string error = ErrorOf([&] {
        ForEachLine(file, [&](Tokenizer& line) {
            CHECK(line.SkipIfNext("box"));
            for (double size : line.ReadNextNumbers()) sizes.push_back(size);
            if (!line.IsAtEnd()) line.ReadNextNumber();
        });
    });
    CHECK(sizes == std::vector{2, -0.5});
    CHECK(error == "box.txt:4:6: this word must be a number");
    fs::create_directory(folder.path / "folder");
    for (const std::string name : {"missing", "folder"})
        CHECK(ErrorOf([&] { GetFileContent(folder.path / name); }) == name + ": cannot be read");
}
