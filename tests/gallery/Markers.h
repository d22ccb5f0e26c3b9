/*
 * Declares the dialogs, popover and palette for markers and information.
 */
#pragma once

class QWidget;

QWidget *markerPopover();
QWidget *markerPalette();
QWidget *editMarker();
QWidget *generateMarkers();
QWidget *modifyMarkers();
QWidget *information();
