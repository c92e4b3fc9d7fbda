#pragma once
#include "controls/imagelist.h"

// The program's pictures by number, for cells of lists and for what stored data names by number. Buttons, menus and heads take
// Icon("name") instead. They are made at first use and never freed.
class TZVImageModule2 {
public:
    ImageList cxModules_16, cxModules_24, cxModules_32;         // one number is one picture in all three
    ImageList Common_Images16, Common_Sign14, cxMain_16, cxMain_StatusBar16, UnitPrivate_24x24, ZVppPDlg_PrinterTypes;
    ImageList PatientAttributes_Actions16, PatientList16, Address16;
    ImageList Prescription_EditImages12, Prescription_EditImages16, Prescription_EditImages22, PrescriptionDk_OverviewImages;
    ImageList DocWatch_Action16;

    // Marks the icon of a module's action as one that makes something new. Answers the number of the marked icon, the same for all
    // containers; the index becomes the number that the icon had before. -1 for an action without icon of a module.
    int SetModuleActionImage(QAction *action, int &index, int module);
    const QList<std::pair<QString, ImageList *>> &Lists() const { return lists_; }

private:
    friend TZVImageModule2 &ImageModule2();
    TZVImageModule2();
    QList<std::pair<QString, ImageList *>> lists_;
    std::map<std::pair<int, int>, int> marked_;         // by module and number
};

class TZVImageModule {
public:
    ImageList Communication_Action16, Planner_Action16, Diagnose_EditImage16, Economy_16, WebBrowser_Overview16, WebBrowser_OverviewDis16;
    ImageList Measure_Edit16, Case_ActionIcon16, Vaccination_Action16, ClassAdmin_ActionIcon16, BookMemo_Action16;
    const QList<std::pair<QString, ImageList *>> &Lists() const { return lists_; }

private:
    friend TZVImageModule &ZVImageModule();
    TZVImageModule();
    QList<std::pair<QString, ImageList *>> lists_;
};

TZVImageModule2 &ImageModule2();
TZVImageModule &ZVImageModule();

QImage CopyImageToPicture(const ImageList &images, int index);      // transparent around it; empty for an index outside the list

// Which picture of Common_Sign14 tells how far a record is signed; most lists show 3 (never signed) as none.
int GetSignStateImageIndex(int version, int firstSignedVersion, int signedBy, bool draft);
QString SignStateText(int index);       // the same in words
