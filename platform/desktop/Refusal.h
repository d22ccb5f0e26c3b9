#pragma once

#include <QLabel>
#include <QLineEdit>
#include <QPointer>

namespace platform {

/// Marks a field whose text makes no sense, and says below it what would, until the text changes. Belongs to
/// the field.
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
