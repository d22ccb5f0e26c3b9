#pragma once

#include <QElapsedTimer>
#include <QString>
#include <memory>

class QMSoundDocument;
class QMTrack;

/// Does what a line says in the editor, by the roads that its menus, keys and panels take, and waits for the
/// work that this starts.
class Driver {
public:
    /// "ok", "ok VALUE" or "error TEXT".
    QString answer(const QString &line);
    int errors() const { return _errors; }

private:
    /// A line that is being read: words are parted by blanks, or stand in quotation marks.
    class Words;
    struct Refusal {
        QString text;
    };
    using Command = QString (Driver::*)(Words &);

    QString open(Words &);
    QString close(Words &);
    QString make(Words &);
    QString chooseDocument(Words &);
    QString chooseTrack(Words &);
    QString select(Words &);
    QString perform(Words &);
    QString setTrack(Words &);
    QString setMetadata(Words &);
    QString addMarker(Words &);
    QString save(Words &);
    QString setDefault(Words &);
    QString print(Words &);
    QString play(Words &);
    QString time(Words &);

    QMSoundDocument &document() const;
    QMTrack &track() const;
    void waitForWork();
    bool answerAlert();

    std::shared_ptr<QMSoundDocument> _document;
    qint64 _milliseconds = 0;
    int _errors = 0;
    QString _told; ///< by the last alert
};
