#pragma once

class BatchReport;
class QWidget;

/// Shows the user what a batch has to tell, if anything. Without a window it stands by itself.
void showWarnings(const BatchReport &report, QWidget *window);
