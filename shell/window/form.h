#pragma once
#include "controls/popup.h"
#include "controls/slidepanel.h"
#include "controls/tabpanel.h"

// The controls of the main window around its containers, by their component names.
class MainForm {
public:
    explicit MainForm(QMainWindow *window);

    QMainWindow *const ControlBar_Top;                  // holds the tool bars; only its tool-bar areas are used
    TZVTabPanel *const TabPanel;                        // "My work" and "Casebook"
    QWidget *const pnlWorksp;                           // all that belongs to the shown container, on one ground

    QWidget *const pnlContainerInfo;                    // whose casebook is open, above everything else
    QLabel *const lblWrap;                              // over the navigator: unit or casebook
    QWidget *const pnlPerson;                           // the patient's card
    QLabel *const imgPrivate, *const lblContainerName, *const lblContainerText;
    QWidget *const pnlPrivate;                          // casebooks only: the entries of other units
    TZVDropDownButton *const NotPrivateUnitButton, *const PrivateUnitButton;
    QWidget *const pnlImageView;                        // the containers' module bars

    QSplitter *const Splitter1;
    TZVSlidePanel *const SlidNavigator;
    QWidget *const pnlNavigator;                        // the containers' navigators
    QWidget *const pnlFrameset;                         // the containers
    QWidget *const Image2;                              // lies over everything while the workspace is hidden
};
