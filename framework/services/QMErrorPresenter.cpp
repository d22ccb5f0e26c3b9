#include "framework/services/QMErrorPresenter.h"

#include "platform/desktop/Mnemonics.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <algorithm>

using Answer = QMErrorPresenter::Answer;
using Info = QMErrorPresenter::Info;
using platform::UserDefaults;

/// Returns the answer for an alert that is closed without a button.
static Answer escapeAnswer(const Info &info) {
    const int last = std::max<int>(info.buttons.size() - 1, 0);
    return info.escape.value_or(Answer(QMErrorPresenter::First + last));
}

static bool isSilenced(const Info &info) {
    return !info.silenceKey.isEmpty() && UserDefaults::standard().boolean(info.silenceKey);
}

/// Allows lines to break within the longest names of files, which no line can hold. Qt breaks the small text
/// only between words, and would cut them off.
static QString withBreaks(QString description) {
    static const QRegularExpression partOfLongWord(R"((\S{50})(?!\pM)(?=\S{50}))");
    constexpr char16_t ZeroWidthSpace = 0x200B;
    return description.replace(partOfLongWord, QString("\\1") + QChar(ZeroWidthSpace));
}

namespace {

class Alert : public QMessageBox {
public:
    Alert(const Info &info, QWidget *window);
    /// Calls the completion, because the alert may also be destroyed with its window.
    ~Alert() override;

    Answer answer() const;
    std::function<void(Answer)> answered;

private:
    void setDescription(const QString &description);
    void addButtons();

    const Info _info;
    QList<QAbstractButton *> _buttons;
};

} // namespace

Alert::Alert(const Info &info, QWidget *window) :
    QMessageBox(info.icon, QApplication::applicationDisplayName(), info.message, NoButton, window),
    _info(info) {
    QFont bold = font();
    bold.setBold(true);
    findChild<QLabel *>("qt_msgbox_label")->setFont(bold);
    setDescription(withBreaks(info.description));
    setWindowModality(window ? Qt::WindowModal : Qt::ApplicationModal);
    addButtons();
    if (!info.silenceKey.isEmpty())
        setCheckBox(new QCheckBox(info.silenceText.isEmpty() ? QMErrorPresenter::tr("Do not show this again")
                                                             : info.silenceText));
}

/// Makes the lines long enough to be read well, even if the message is short.
void Alert::setDescription(const QString &description) {
    constexpr int Letters = 60;
    setInformativeText(description);
    for (QLabel *label : findChildren<QLabel *>())
        label->setTextFormat(Qt::PlainText); // setTextFormat doesn't apply to the description
    if (auto *label = findChild<QLabel *>("qt_msgbox_informativelabel")) {
        const QFontMetrics metrics = label->fontMetrics();
        const int longestWord = label->minimumSizeHint().width();
        label->setMinimumWidth(std::max(longestWord, std::min(metrics.size(0, description).width(),
                                                              Letters * metrics.averageCharWidth())));
    }
    setText(text()); // recalculates the size
}

void Alert::addButtons() {
    const QStringList titles = platform::withMnemonics(
        _info.buttons.isEmpty() ? QStringList(QMErrorPresenter::tr("OK")) : _info.buttons);
    const int escape = escapeAnswer(_info) - QMErrorPresenter::First;
    for (int index = 0; index < titles.size(); ++index) {
        // These roles determine the order of the buttons on the desktop.
        const ButtonRole role = index == 0 ? AcceptRole : DestructiveRole;
        _buttons += addButton(titles[index], index == escape && titles.size() > 1 ? RejectRole : role);
    }
    setEscapeButton(_buttons[escape]);
    setDefaultButton(qobject_cast<QPushButton *>(_buttons[0])); // even if it is also the escape button
}

Alert::~Alert() {
    if (checkBox() && checkBox()->isChecked() && answer() == QMErrorPresenter::First)
        UserDefaults::standard().setValue(_info.silenceKey, true);
    if (answered)
        answered(answer());
}

Answer Alert::answer() const {
    const auto button = _buttons.indexOf(clickedButton());
    return button < 0 ? escapeAnswer(_info) : Answer(QMErrorPresenter::First + button);
}

Answer QMErrorPresenter::showInfo(const Info &info) {
    if (isSilenced(info))
        return First;
    return platform::inMain([&info] {
        Alert alert(info, nullptr);
        alert.exec();
        return alert.answer();
    });
}

void QMErrorPresenter::showInfo(const Info &info, QWidget *window, const Completion &completion) {
    platform::inMainAsync([info, completion, window = QPointer(window)] {
        if (isSilenced(info)) {
            if (completion)
                completion(First);
            return;
        }
        auto *alert = new Alert(info, window);
        if (completion)
            alert->answered = [completion](Answer answer) {
                platform::inMainAfter(0, [completion, answer] { completion(answer); });
            };
        alert->setAttribute(Qt::WA_DeleteOnClose);
        alert->show();
    });
}

static bool isShown(const QString &message, const QString &description) {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [&](QWidget *widget) {
        const auto *alert = dynamic_cast<Alert *>(widget);
        return alert && alert->isVisible() && alert->text() == message &&
               alert->informativeText() == withBreaks(description);
    });
}

void QMErrorPresenter::showMessage(const QString &message, const QString &description, QWidget *window) {
    platform::inMainAsync([message, description, window = QPointer(window)] {
        if (!isShown(message, description))
            showInfo({.message = message, .description = description}, window);
    });
}

void QMErrorPresenter::presentError(const platform::Error &error, QWidget *window) {
    if (!error.isCancelled())
        showMessage(error.text, {}, window);
}

void QMErrorPresenter::presentFailure(const platform::Result<> &done) {
    if (!done)
        presentError(done.error());
}

bool QMErrorPresenter::doContinue(const QString &question, const QString &description, const QString &key) {
    return showInfo({.message = question,
                     .description = description,
                     .buttons = {tr("Yes"), tr("No")},
                     .silenceKey = key}) == First;
}
