#pragma once

// The pointers over images and drawings, by the numbers that they have in the program.
enum ScreenCursor { crDrawHand = 1004, crInkCrop = 1101 };

inline QCursor CursorOf(ScreenCursor number)
{
    return number == crDrawHand ? Qt::OpenHandCursor : Qt::CrossCursor;
}
