#include "app/document/QMMetadataController.h"

#include "app/document/ArtworkView.h"
#include "app/document/Changes.h"
#include "app/document/QMSoundDocument.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/MetadataKeys.h"
#include "platform/base/Text.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QRegularExpression>
#include <QRegularExpressionValidator>
#include <QScreen>

QMMetadataController::QMMetadataController(const QMSoundDocument &document) :
    QMGenericModalController("Information"), _before(document.metadata()), _artwork(new ArtworkView) {
    auto *genre = form()->findChild<QComboBox *>("genre");
    genre->addItems(platform::UserDefaults::standard().value("QMGenreList").toStringList());
    static const QRegularExpression number("(\\d{1,4}([.,]\\d{0,3})?)?");
    auto *tempo = form()->findChild<QLineEdit *>("beats");
    tempo->setValidator(new QRegularExpressionValidator(number, tempo));

    auto *side = form()->findChild<QVBoxLayout *>("side");
    side->addWidget(_artwork);
    side->addSpacing(side->spacing());
    showFacts(document);
    side->addStretch();
    _artwork->setArtwork(artworkIn(_before));
    _settings.setValues(_before);
    bindTo(&_settings);
}

/// Shows the facts about the file, which can't be changed.
void QMMetadataController::showFacts(const QMSoundDocument &document) {
    const qint64 size = _before[key::FileSize].toLongLong();
    const int bitRate = _before[key::BitRate].toInt(); // some formats store it as text
    const QString length =
        QMSoundUnitManager::stringForLength(document.length(), document.rate(), double(document.beats()));
    const std::pair<QString, QString> facts[] = {
        {tr("File:"), QFileInfo(document.path()).fileName()},
        {tr("Size:"), size > 0 ? locale().formattedDataSize(size) : QString()},
        {tr("Length:"), length},
        {tr("Quality:"), document.qualityText()},
        {tr("Codec:"), _before[key::Codec].toString()},
        {tr("Bit rate:"), bitRate > 0 ? tr("%1 kbit/s").arg(bitRate) : QString()}};
    auto *rows = new QFormLayout;
    form()->findChild<QVBoxLayout *>("side")->addLayout(rows);
    for (const auto &[title, fact] : facts) {
        if (fact.isEmpty())
            continue;
        auto *text = new QLabel(fact);
        text->setTextFormat(Qt::PlainText);
        text->setTextInteractionFlags(Qt::TextSelectableByMouse);
        text->setWordWrap(true);
        rows->addRow(title, text);
        // Qt breaks no words, so a long name without spaces would push the fields off the screen.
        if (const int widest = screen()->availableSize().width() / 3;
            text->minimumSizeHint().width() > widest) {
            text->setText(text->fontMetrics().elidedText(fact, Qt::ElideMiddle, widest));
            text->setToolTip(platform::asToolTip(fact));
        }
    }
}

/// Returns the tags that the user changed. Numbers are compared as text, as they are shown.
QVariantMap QMMetadataController::changes() const {
    QVariantMap changes;
    const QVariantMap &entered = _settings.values();
    for (auto tag = entered.begin(); tag != entered.end(); ++tag) {
        QString text = tag->toString();
        if (text == _before[tag.key()].toString())
            continue;
        if (tag.key() == key::Track)
            text.remove(' ');
        changes[tag.key()] = text.isEmpty() ? QVariant() : text;
        if (tag.key() == key::Beats && !text.isEmpty())
            changes[key::Beats] = text.replace(',', '.').toFloat();
    }
    const QImage artwork = _artwork->artwork();
    if (artwork != artworkIn(_before))
        changes[key::Artwork] = artwork.isNull() ? QVariant() : artwork;
    return changes;
}

void QMMetadataController::runMetadata(const std::shared_ptr<QMSoundDocument> &document) {
    auto *dialog = new QMMetadataController(*document);
    dialog->runModalWithParent(
        document->window(), [dialog, document = QPointer(document.get())](Answer answer) {
            // Changes only these tags, because a save may have changed others meanwhile.
            if (answer == OK && document)
                document->setUndoMetadata(withChanges(document->metadata(), dialog->changes()));
        });
}

#include "moc_QMMetadataController.cpp"
