#pragma once

#include "framework/services/QMTaskController.h"

/// A task that reads or writes a file. The file's icon is shown with the progress.
class QMFileTaskController : public QMTaskController {
    Q_DECLARE_TR_FUNCTIONS(QMFileTaskController)
public:
    explicit QMFileTaskController(const QString &path, QWidget *parent = nullptr) : QMTaskController(parent) {
        setFile(path);
        setNotificationType(tr("File Operation"));
    }
};
