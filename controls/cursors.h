#pragma once

// The pointers over images and drawings, by number. The pointers for symbols and needles show what a click will place, and are made by the
// drawing editor.
enum ScreenCursor {
    crIBeam = -4, crDrawPointer = 1001, crDrawPointerOn = 1002, crDrawMove = 1003, crDrawHand = 1004, crDrawPen = 1007, crDrawArea = 1008,
    crDrawSymbol = 1013, crDrawNeedle = 1020, crDrawTens = 1030, crDrawUltra = 1031, crInkCrop = 1101
};

QCursor CursorOf(ScreenCursor number);

// A picture of resources/bitmaps, whose pixels are exact: "DRAWNEEDLE".
QImage ResourceBitmap(const QString &name);
// The colour of the top-left pixel becomes transparent, and pure black the given colour.
QImage KeyedBitmap(const QImage &bitmap, QRgb black = 0xFF000000);
