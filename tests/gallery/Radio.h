#pragma once

class QWidget;

void tuneIn(); ///< with stations that a user may have
void unfoldStations(QWidget *preferences);

QWidget *editStation();
