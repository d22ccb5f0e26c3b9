#pragma once

class QWidget;

QWidget *scheduler(); ///< with a few planned recordings
QWidget *emptyScheduler();
QWidget *plannedRecording(); ///< the sheet of one
