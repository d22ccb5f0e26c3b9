#include "app/shell/Preferences.h"

#include "framework/base/SettingsColor.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QFile>
#include <gmock/gmock.h>

using platform::UserDefaults;

TEST(Preferences, OfTheEarlierEditionAreTakenOverOnce) {
    UserDefaults earlier("test.earlier"), defaults("test.import");
    ASSERT_TRUE(earlier.clear() && defaults.clear());
    earlier.setValue("QMZoomLevel1", 8.0);
    earlier.setValue("QMFadingType", 3);
    earlier.setValue("QMFavoriteStreams", QVariantList{"one"});
    earlier.setValue("QMUndoDepth", 7);
    defaults.setValue("QMFadingType", 2);
    defaults.setValue("QMFavoriteStreams", QVariantList());

    importOldPrefs(defaults, earlier);
    EXPECT_EQ(defaults.number("QMZoomLevel1"), 8);
    EXPECT_EQ(defaults.integer("QMFadingType"), 2) << "what the user has set here stays";
    EXPECT_EQ(defaults.value("QMFavoriteStreams").toList().size(), 1) << "an empty list is nothing";
    EXPECT_FALSE(defaults.value("QMUndoDepth").isValid()) << "is not among those taken over";

    earlier.setValue("QMZoomLevel2", 4.0);
    importOldPrefs(defaults, earlier);
    EXPECT_FALSE(defaults.value("QMZoomLevel2").isValid());
}

TEST(Preferences, AreForgottenOnceWhenAskedFor) {
    UserDefaults defaults("test.reset");
    ASSERT_TRUE(defaults.clear());
    defaults.setValue("QMUndoDepth", 7);
    defaults.setValue("QMTrashPrefs", true);
    setupDefaults(defaults);
    EXPECT_EQ(defaults.integer("QMUndoDepth"), 50);
    EXPECT_EQ(defaults.integer("QMImportedPrefsListVersion"), 2);
    defaults.setValue("QMUndoDepth", 8);
    setupDefaults(defaults);
    EXPECT_EQ(defaults.integer("QMUndoDepth"), 8);
}

TEST(Preferences, OfANewUserGiveUsableValues) {
    const UserDefaults &defaults = UserDefaults::standard();
    EXPECT_EQ(defaults.number("QMDefaultRate"), 44100);
    EXPECT_EQ(defaults.integer("QMDefaultDepth"), 2);
    EXPECT_EQ(defaults.integer("QMDefaultChannels"), 2);
    EXPECT_EQ(defaults.value("QMStopTimer2").toMap()["date"].typeId(), QMetaType::QDateTime);
    EXPECT_EQ(defaults.value("QMNotesNames").toList().size(), 12);
    EXPECT_EQ(defaults.value("QMNotesNames").toList()[1], "A♯");

    const QVariantList genres = defaults.value("QMGenreList").toList();
    const QVariantList numbers = defaults.value("QMIndexList").toList();
    ASSERT_EQ(genres.size(), numbers.size());
    EXPECT_EQ(genres[numbers.indexOf(qint64(17))], "Rock");
    EXPECT_EQ(genres[numbers.indexOf(qint64(125))], "Dance Hall");

    // These values note what the program has done once, so that it isn't done again.
    for (const char *key : {"QMLastOpened", "QMImportedV2Actions", "QMLoadedAUSettingsV2"})
        EXPECT_FALSE(defaults.value(key).isValid()) << key;
}

TEST(Preferences, ForAdvancedUsersHaveTextsAndADefaultInTheirRange) {
    const UserDefaults &defaults = UserDefaults::standard();
    const QVariantList rows = defaults.value("QMAdvancedPrefsList").toList();
    EXPECT_FALSE(rows.isEmpty());
    for (const QVariant &row : rows) {
        const QVariantMap pref = row.toMap();
        const QString key = pref["pref"].toString();
        SCOPED_TRACE(key.toStdString());
        for (const QString &text : {key + "-Name", key + "-Desc"})
            EXPECT_NE(QCoreApplication::translate("QMAdvancedPrefsPanel", text.toUtf8()), text);
        ASSERT_TRUE(defaults.defaultValue(key).isValid());
        if (pref["type"] != "Number")
            continue;
        EXPECT_GE(defaults.defaultValue(key).toDouble(), pref["min"].toDouble());
        EXPECT_LE(defaults.defaultValue(key).toDouble(), pref["max"].toDouble());
    }
}

/// Returns the lists of presets that come with the program, by the names of their settings.
static QMap<QString, QVariantList> presetLists() {
    QFile file(":/LocalizedUserDefaults.plist");
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    const QVariantMap defaults = platform::readPropertyList(file.readAll()).value().toMap();
    QMap<QString, QVariantList> lists;
    for (const auto &[key, value] : defaults.asKeyValueRange())
        if (key != "QMNotesNames" && key != "QMStreamGenres")
            lists.insert(key, value.toList());
    return lists;
}

static QMap<QString, int> typesIn(const QVariantMap &settings) {
    QMap<QString, int> types;
    for (const auto &[key, value] : settings.asKeyValueRange())
        types.insert(key, value.typeId());
    return types;
}

TEST(Preferences, HoldPresetsThatReplaceEverySetting) {
    EXPECT_GT(presetLists().size(), 10);
    for (const auto &[name, presets] : presetLists().asKeyValueRange()) {
        ASSERT_FALSE(presets.isEmpty()) << name.toStdString();
        const auto types = typesIn(presets[0].toMap()["value"].toMap());
        EXPECT_FALSE(types.isEmpty()) << name.toStdString();
        QSet<QString> titles;
        for (const QVariant &preset : presets) {
            const QString title = preset.toMap()["name"].toString();
            EXPECT_EQ(typesIn(preset.toMap()["value"].toMap()), types) << (name + ": " + title).toStdString();
            titles += title;
        }
        EXPECT_EQ(titles.size(), presets.size()) << name.toStdString() << " has a title twice";
        EXPECT_FALSE(titles.contains("")) << name.toStdString();
    }
}

/// Returns the contrast of two colours, from 1 to 21.
static double contrast(const QColor &a, const QColor &b) {
    const auto luminance = [](const QColor &colour) {
        const auto linear = [](double part) {
            return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) +
               0.0722 * linear(colour.blueF()) + 0.05;
    };
    const double ratio = luminance(a) / luminance(b);
    return std::max(ratio, 1 / ratio);
}

static QColor covered(const QColor &below, const QColor &above) {
    const auto mix = [&](double from, double to) { return from + (to - from) * above.alphaF(); };
    return QColor::fromRgbF(float(mix(below.redF(), above.redF())),
                            float(mix(below.greenF(), above.greenF())),
                            float(mix(below.blueF(), above.blueF())));
}

TEST(Preferences, HoldColourSchemesInWhichEveryLineIsSeen) {
    const QVariantList schemes = presetLists()["QMColorSchemeSettings3"];
    for (const QVariant &preset : schemes) {
        const QVariantMap scheme = preset.toMap()["value"].toMap();
        for (const QString appearance : {"", "-Dark"}) {
            const auto colour = [&](const char *key) { return colorFromMap(scheme[key + appearance]); };
            const QColor background = colour("QMBackgroundColor");
            for (const char *line :
                 {"QMWaveformColor", "QMInsertionColor", "QMPlaybackColor", "QMVolumesColor"})
                for (const QColor &behind : {background, covered(background, colour("QMSelectionColor")),
                                             colour("QMSelectedTrackColor")})
                    EXPECT_GE(contrast(colour(line), behind), 3)
                        << (preset.toMap()["name"].toString() + appearance).toStdString() << line;
        }
    }
    const QVariantMap standard = schemes[0].toMap()["value"].toMap();
    for (const auto &[key, value] : standard.asKeyValueRange())
        EXPECT_TRUE(platform::samePropertyList(UserDefaults::standard().defaultValue(key), value))
            << key.toStdString();
}
