#include "framework/formats/OtherSounds.h"

#include <QCoreApplication>
#include <QLocale>

namespace {

constexpr char Key[] = "QMOtherSounds"; // stores their names

struct SoundTexts {
    Q_DECLARE_TR_FUNCTIONS(OtherSounds)
};

QString nameOf(const OtherSound &sound) {
    const QLocale::Language language = QLocale::codeToLanguage(sound.language);
    QStringList parts;
    if (language > QLocale::C)
        parts += QLocale::languageToString(language);
    if (!sound.title.isEmpty())
        parts += QString("“%1”").arg(sound.title);
    return parts.isEmpty() ? SoundTexts::tr("number %1").arg(sound.number) : parts.join(' ');
}

} // namespace

void noteOtherSounds(QVariantMap &metadata, const std::vector<OtherSound> &sounds) {
    QStringList names;
    for (const OtherSound &sound : sounds)
        names += nameOf(sound);
    if (!names.isEmpty())
        metadata[Key] = names;
}

QStringList otherSoundsLost(const QVariantMap &metadata) {
    const QStringList names = metadata[Key].toStringList();
    if (names.isEmpty())
        return {};
    return {SoundTexts::tr("Other sounds in the file will be missing: %1.").arg(names.join(", "))};
}
