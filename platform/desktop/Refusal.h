#pragma once

#include <QLabel>
#include <QLineEdit>
#include <QPointer>

namespace platform {

/// Marks a field whose text was refused, and explains below it what to enter, until the text changes. The
/// field is its parent.
class Refusal : public QObject {
public:
    static void show(QLineEdit *field, const QString &help);

private:
    explicit Refusal(QLineEdit *field);
    void tell(const QString &help);
    void end();

    QLineEdit *const _field;
    QPointer<QLabel> _help;
};

} // namespace platform
