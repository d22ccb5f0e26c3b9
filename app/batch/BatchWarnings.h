#pragma once

class BatchReport;
class QWidget;

/// Shows the messages of a batch if there are any. `window` may be null.
void showWarnings(const BatchReport &report, QWidget *window);
