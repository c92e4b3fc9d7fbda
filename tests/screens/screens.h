#pragma once

// One line adds a picture, in any file of this folder:
//     static const Screen warnings("warnings", [] { return new WarningOverview; });
// './test screens' writes build/dev/screens/warnings.png, with long captions warnings-long.png and at 200 % warnings-200.png.
class Screen {
public:
    Screen(const char *name, std::function<QWidget *()> make, QSize size = {});     // without a size: as large as it wants to be
};
