/*
 * Declares the windows for batches and for joining files.
 */
#pragma once

class QWidget;

QWidget *batchActions();
QWidget *batchFiles();
QWidget *batchInformation();
QWidget *batchWarnings();
QWidget *joinFiles();
QWidget *noFilesToJoin();
