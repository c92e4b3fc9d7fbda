#pragma once

// The windows of other programs on an X11 screen.
namespace xwindows {
using Window = quint32;                 // 0: none

bool IsAvailable();                     // not under Wayland, and not without a screen
QList<Window> ShownTopLevels();         // those that the user can see, the newest first
qint64 ProcessOf(Window window);        // 0 when it cannot be told
QString TitleOf(Window window);
bool IsShown(Window window);            // it exists and is mapped

// A window manager fights over a window that is taken from it: it has to let go first, which takes a moment.
void Withdraw(Window window);
bool IsWithdrawn(Window window);
void TakeIn(Window window, Window host);                // it comes back to the screen by itself if this program dies
void Resize(Window window, QSize size);
void GiveBack(Window window);
void AskToClose(Window window);
void Focus(Window window);

// Of an event that Qt hands to a native filter: does it tell that the user has turned to this window?
bool IsTurnedTo(const void *event, Window window);
}
