#pragma once
#include "tests/support/run/run.h"

// Runs the current test function once more, in a process of its own on a virtual X11 screen with a window manager:
//     if (QGuiApplication::platformName() != "xcb")
//         return RunOnScreen("programs");
// Its time is up before ours, so that one that hangs tells where.
inline void RunOnScreen(const char *test)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start("sh", {"-c", R"(folder=$(mktemp -d); Xvfb -displayfd 3 -nolisten tcp -screen 0 1366x768x24 3>"$folder/n" & screen=$!
                                  trap 'kill $screen; rm -r "$folder"' EXIT
                                  until [ -s "$folder/n" ]; do kill -0 $screen || exit; sleep .1; done; export DISPLAY=:$(cat "$folder/n")
                                  openbox --startup "touch $folder/wm" &
                                  until [ -e "$folder/wm" ]; do kill -0 $! || exit; sleep .1; done
                                  export QTEST_FUNCTION_TIMEOUT=240000 QT_QPA_PLATFORM=xcb
                                  "$0" "$@")", QCoreApplication::applicationFilePath(), test, QTest::currentTestFunction()});
    QVERIFY(process.waitForFinished(280000));
    if (process.exitCode() != 0)
        fputs(process.readAll(), stderr);       // Qt Test would show the beginning only
    QCOMPARE(process.exitCode(), 0);
}
