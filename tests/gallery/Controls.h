#pragma once

class QWidget;

/// The controls that windows share, each in the states that look different.
QWidget *controls();
