#pragma once

#include "framework/services/QMTaskController.h"

/// Reads or writes a file, whose icon is shown with its progress.
class QMFileTaskController : public QMTaskController {
    Q_DECLARE_TR_FUNCTIONS(QMFileTaskController)
public:
    explicit QMFileTaskController(const QString &path, QWidget *parent = nullptr) : QMTaskController(parent) {
        setFile(path);
        setNotificationType(tr("File Operation"));
    }
};
