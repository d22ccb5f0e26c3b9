#include "app/updates/QMUpdater.h"

#include "app/updates/NewVersion.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/updates/NewProgram.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/WebServer.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using platform::UserDefaults;
using testing::AnyOf;
using testing::HasSubstr;

namespace {

constexpr const char *New = "99.1";

class Updater : public testing::Test {
protected:
    QString path(const QString &name) const { return _folder.filePath(name); }

    /// Returns an archive of a prepared program, made by tar with more arguments.
    QByteArray archive(const QStringList &arguments) const {
        outputOf("tar", QStringList{"-czPf", path("archive"), "-C", path("")} + arguments);
        return platform::readFile(path("archive")).value();
    }

    /// Returns a signature of the content as the makers would sign it, with a key of the given name.
    QByteArray signature(const QByteArray &content, const QString &key = "makers") const {
        EXPECT_TRUE(platform::writeFile(path("content"), content));
        publicKey(key);
        return outputOf("openssl",
                        {"pkeyutl", "-sign", "-rawin", "-inkey", path(key), "-in", path("content")});
    }
    QByteArray publicKey(const QString &key = "makers") const {
        if (!QFile::exists(path(key)))
            outputOf("openssl", {"genpkey", "-algorithm", "ed25519", "-out", path(key)});
        return outputOf("openssl", {"pkey", "-in", path(key), "-pubout"});
    }

    std::shared_ptr<QMUpdater> updater() const { return std::make_shared<QMUpdater>(program, publicKey()); }

    const QTemporaryDir _folder;
    const QString program = makeProgram(path("My Program"), "3.0", "3.0");
};

/// Keeps the result of a check or download.
struct Heard {
    int outcome = -100;
    QMUpdater::Result result;

    QMUpdater::Completion completion() {
        return [this](const QMUpdater::Result &given, QMUpdater::Outcome how) {
            outcome = how;
            result = given;
        };
    }
    bool comes() const {
        return comesTrue([this] { return outcome != -100; });
    }
};

QVariantMap answer(const QVariantMap &changes = {}) {
    QVariantMap all = {{"productVersion", "99.1 Spring"},
                       {"bundleVersion", New},
                       {"productReleaseNotes", "Better."},
                       {"fileSize", 1000},
                       {"productURL", "https://example.org/a.tar.gz"}};
    all.insert(changes);
    return all;
}

QByteArray written(const QVariant &value) {
    return platform::writePropertyList(value, platform::PropertyListForm::Xml).value();
}

} // namespace

TEST(Versions, CountNumbersAsNumbers) {
    const QStringList inOrder = {"",     "2",   "3",    "3.0",  "3.1",    "3.1a",
                                 "3.1b", "3.2", "3.09", "3.10", "3.10.1", "10"};
    for (int a = 0; a < inOrder.size(); ++a)
        for (int b = 0; b < inOrder.size(); ++b)
            EXPECT_EQ(std::clamp(compareVersions(inOrder[a], inOrder[b]), -1, 1), a < b ? -1 : a > b)
                << inOrder[a].toStdString() << " and " << inOrder[b].toStdString();
}

TEST_F(Updater, UnderstandsTheServer) {
    const struct {
        QByteArray answer;
        int outcome;
    } cases[] = {
        {written(answer()), QMUpdater::Found},
        {written(answer({{"fileSize", "7000"}, {"minOSVersion", "2.36"}})), QMUpdater::Found},
        {written(answer({{"minOSVersion", "99.0"}})), QMUpdater::NoNewVersion},
        {written(answer({{"bundleVersion", QCoreApplication::applicationVersion()}})),
         QMUpdater::NoNewVersion},
        {written(answer({{"productURL", "file:///etc/passwd"}})), QMUpdater::Failed},
        {written(answer({{"bundleVersion", QVariantList{1}}})), QMUpdater::Failed},
        {written(answer({{"productReleaseNotes", {}}})), QMUpdater::Failed},
        {"<html>Out of order</html>", QMUpdater::Failed},
    };
    for (const auto &[content, outcome] : cases) {
        const WebServer server({{"/new", {.content = content}}});
        UserDefaults::standard().setValue("QMUpdatesURL", server.url("/new").toString());
        Heard heard;
        updater()->checkNow(heard.completion());
        ASSERT_TRUE(heard.comes());
        EXPECT_EQ(heard.outcome, outcome) << content.toStdString();
        EXPECT_NE(UserDefaults::standard().string("QMLastCheckStatus"), "");
    }
}

TEST_F(Updater, ForgetsWhatWasCancelled) {
    const WebServer server(
        {{"/slow", {.content = "<", .silent = true}}, {"/new", {.content = written(answer())}}});
    const auto updater = this->updater();
    Heard slow, refused, next;
    UserDefaults::standard().setValue("QMUpdatesURL", server.url("/slow").toString());
    updater->checkNow(slow.completion());
    updater->checkNow(refused.completion());
    EXPECT_EQ(refused.outcome, QMUpdater::Refused);
    updater->cancel();
    EXPECT_EQ(slow.outcome, QMUpdater::Cancelled);
    UserDefaults::standard().setValue("QMUpdatesURL", server.url("/new").toString());
    updater->checkNow(next.completion());
    ASSERT_TRUE(next.comes());
    EXPECT_EQ(next.outcome, QMUpdater::Found);
}

/// All archives but the first are refused and leave no files behind.
TEST_F(Updater, TakesOnlyWhatTheMakersHaveSigned) {
    makeProgram(path("good"), New, New);
    makeProgram(path("older"), "98", "98");
    makeProgram(path("broken"), New, "Library missing");
    makeProgram(path("linked"), New, New);
    ASSERT_TRUE(QFile::link("/etc", path("linked/share")));
    makeProgram(path("secretly"), New, New);
    ASSERT_TRUE(QFile::link(".", path("secretly/a")));
    ASSERT_TRUE(QFile::link("a/../../..", path("secretly/b")));
    const QByteArray good = archive({"good"});
    QByteArray changed = good;
    changed[changed.size() / 2] ^= 1;
    const struct {
        const char *name;
        QByteArray archive, signature;
    } cases[] = {
        {"good", good, signature(good)},
        {"changed", changed, signature(good)},
        {"signed by others", good, signature(good, "others")},
        {"not signed", good, {}},
        {"older", archive({"older"}), signature(archive({"older"}))},
        {"does not run", archive({"broken"}), signature(archive({"broken"}))},
        {"link outside", archive({"linked"}), signature(archive({"linked"}))},
        {"hidden link outside", archive({"secretly"}), signature(archive({"secretly"}))},
        {"file outside", archive({"good", "--transform", "s,^good/version,../version,"}),
         signature(platform::readFile(path("archive")).value())},
        {"no archive", "gone", signature("gone")},
    };
    for (const auto &[name, content, signature] : cases) {
        QMap<QByteArray, WebPage> pages = {{"/a.gz", {.content = content}}};
        if (!signature.isEmpty())
            pages["/a.gz.sig"] = {.content = signature};
        const WebServer server(pages);
        const bool isGood = name == cases[0].name;
        Heard heard;
        const VersionInfo info = {.productVersion = New,
                                  .bundleVersion = New,
                                  .productURL = server.url("/a.gz"),
                                  .fileSize = content.size()};
        updater()->download(info, [](const QString &, double) { return false; }, heard.completion());
        ASSERT_TRUE(heard.comes()) << name;
        EXPECT_EQ(heard.outcome, isGood ? QMUpdater::Found : QMUpdater::Failed) << name;
        EXPECT_EQ(heard.result.error.text.isEmpty(), isGood) << name;
        heard = {};
        EXPECT_EQ(QDir(path("")).entryList({".My Program*"}, QDir::Dirs | QDir::Hidden).size(), 0) << name;
    }
    EXPECT_EQ(platform::readFile(path("My Program/version")), "3.0\n");
}

TEST_F(Updater, RemovesWhatKilledProgramsLeft) {
    const auto used = NewVersion::makeBeside(program).value();
    auto left = NewVersion::makeBeside(program).value();
    left->leave();
    const QString archive = left->archive();
    left.reset();
    ASSERT_TRUE(QFile::exists(archive));
    ASSERT_TRUE(QFile::link(program, path(".My Program-update-link-gone")));
    NewVersion::removeLeft(program);
    EXPECT_FALSE(QFile::exists(archive));
    EXPECT_TRUE(QFile::exists(program + "/version"));
    EXPECT_TRUE(QFile::exists(used->archive()));
}
