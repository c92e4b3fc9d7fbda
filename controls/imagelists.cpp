#include "controls/imagelists.h"
#include "controls/style.h"

namespace {
// In the order of their numbers, which callers and stored data use; "+" puts a badge on the icon. Unused numbers have an icon as well.
template<class Module> struct NamedList {
    const char *name;
    int size;
    ImageList Module::*list;
    const char *icons;
};

constexpr char modules[] =
    "cardreader absence attention address aid provision audiometry signlist case note "
    "childcare childcentre childcare childdevelop school inbox outbox tosend transfer diagnosis "
    "dictation document draft economy chart healthissue heredity accident journal accesslog "
    "laborder labresult growth measurement advice mail nutrition ophthalmology optometry overview "
    "patientdata planner reception prescription prescriptionform phoneprescription sickleave sickleave sms statuscheck "
    "symbol talon attestation todo vaccination waitinglist warning yellownote contact economy "
    "casebook timeseries report test web contact lab calendar server settings "
    "note draw module link template tracking";

using M2 = TZVImageModule2;
constexpr NamedList<M2> newer[] = {
    {"cxModules_16", 16, &M2::cxModules_16, modules},
    {"cxModules_24", 24, &M2::cxModules_24, modules},
    {"cxModules_32", 32, &M2::cxModules_32, modules},
    {"Common_Images16", 16, &M2::Common_Images16,
     "patient clip high low casebook note house zoomin zoomout pageheight "
     "pagewidth actualsize first previous next last contact find user folderopen "
     "done settings tracking info help edit delete bold italic strikeout "
     "underline view male female user personinactive mobile phone lock macrocommon "
     "notnotified clock arrived calendar codenumber codenumberkind document left right pin "
     "unpin filter star interpreter down up macrodefault macrocommondefault macrooff refresh "
     "busy"},
    {"Common_Sign14", 14, &M2::Common_Sign14, "sign0 sign1 sign2 sign3 sign4 sign5 sign6"},
    {"cxMain_16", 16, &M2::cxMain_16,
     "nosplit splithorizontal splitvertical swappanes refresh navigator privateunit cut paste copy "
     "findpatient print closecasebook casebook tools calendar logout calendar previous refresh "
     "macro macrodefault selectall switchwork togglefocus macro macrocommon idea info settings "
     "absence pastelink copylink help view hide splitup fullscreen units folderopen "
     "folderopen+dot previewpanel slidepanel save info sendcasebook"},
    {"cxMain_StatusBar16", 16, &M2::cxMain_StatusBar16, "macro house patient casebook server info"},
    {"UnitPrivate_24x24", 24, &M2::UnitPrivate_24x24, "privateunit units"},
    {"ZVppPDlg_PrinterTypes", 16, &M2::ZVppPDlg_PrinterTypes, "print printserver"},
    {"PatientAttributes_Actions16", 16, &M2::PatientAttributes_Actions16, "patientdata case activeaddress custodian warning"},
    {"PatientList16", 16, &M2::PatientList16, "patient user folderopen contact folderopen+dot personinactive"},
    {"Address16", 16, &M2::Address16, "address contact addressinactive"},
    {"Prescription_EditImages12", 12, &M2::Prescription_EditImages12, "nointeraction interaction warning"},
    {"Prescription_EditImages16", 16, &M2::Prescription_EditImages16, "narcotic addictive traffic prescriptionform star transfer advisedagainst"},
    {"Prescription_EditImages22", 22, &M2::Prescription_EditImages22, "pregnancy lactation interaction traffic"},
    {"PrescriptionDk_OverviewImages", 16, &M2::PrescriptionDk_OverviewImages, "dosedispensed house print outbox"},
    {"DocWatch_Action16", 16, &M2::DocWatch_Action16, "tracking"},
};

using M1 = TZVImageModule;
constexpr NamedList<M1> older[] = {
    {"Communication_Action16", 16, &M1::Communication_Action16, "mail inbox outbox tosend document find print server error done pending import"},
    {"Planner_Action16", 16, &M1::Planner_Action16, "planner waitinglist reception template"},
    {"Diagnose_EditImage16", 16, &M1::Diagnose_EditImage16, "casebook find star diagnosis folderopen note add link"},
    {"Economy_16", 16, &M1::Economy_16, "company patient economy warning"},
    {"WebBrowser_Overview16", 16, &M1::WebBrowser_Overview16, "previous next close refresh house save next"},
    {"WebBrowser_OverviewDis16", 16, &M1::WebBrowser_OverviewDis16, "previous next close refresh house save next"},
    {"Measure_Edit16", 16, &M1::Measure_Edit16, "casebook folderopen find measurement"},
    {"Case_ActionIcon16", 16, &M1::Case_ActionIcon16, "done pending error case clip"},
    {"Vaccination_Action16", 16, &M1::Vaccination_Action16, "vaccination done advisedagainst warning"},
    {"ClassAdmin_ActionIcon16", 16, &M1::ClassAdmin_ActionIcon16, "school patient note contact female male"},
    {"BookMemo_Action16", 16, &M1::BookMemo_Action16,
     "note find replace template moveup movedown spellcheck textnormal emphasize superscript subscript strikeout delete undo redo"},
};

template<class Module, size_t N> QList<std::pair<QString, ImageList *>> Fill(Module &module, const NamedList<Module> (&lists)[N])
{
    QList<std::pair<QString, ImageList *>> byName;
    for (const auto &[name, size, list, icons] : lists) {
        ImageList &images = module.*list = ImageList(size);
        for (const QString &icon : QString::fromLatin1(icons).split(' '))
            images.Add(Icon(icon.section('+', 0, 0), icon.section('+', 1)));
        byName << std::pair(QString::fromLatin1(name), &images);
    }
    return byName;
}
}

TZVImageModule2::TZVImageModule2() : lists_(Fill(*this, newer)) {}
TZVImageModule::TZVImageModule() : lists_(Fill(*this, older)) {}

TZVImageModule2 &ImageModule2()
{
    static auto *module = new TZVImageModule2;
    return *module;
}

TZVImageModule &ZVImageModule()
{
    static auto *module = new TZVImageModule;
    return *module;
}

int TZVImageModule2::SetModuleActionImage(QAction *action, int &index, int module)
{
    const QString name = action->icon().name();
    index = -1;
    for (int i = 0; i < cxModules_16.Count() && !name.isEmpty() && index < 0; ++i)
        if (cxModules_16.Get(i).name() == name)
            index = i;
    if (index < 0)
        return -1;
    const auto [place, isNew] = marked_.try_emplace({module, index}, cxModules_16.Count());
    if (isNew)
        for (ImageList *list : {&cxModules_16, &cxModules_24, &cxModules_32})
            list->Add(Icon(name, "newoverlay"));
    action->setIcon(cxModules_16.Get(place->second));
    return place->second;
}

QImage CopyImageToPicture(const ImageList &images, int index)
{
    return images.Get(index).pixmap(images.Size()).toImage();
}

int GetSignStateImageIndex(int version, int firstSignedVersion, int signedBy, bool draft)
{
    if (firstSignedVersion <= 0)
        return draft ? 4 : 3;
    if (version == firstSignedVersion)
        return draft ? 6 : 0;
    return draft ? 5 : signedBy > 0 ? 1 : 2;
}

QString SignStateText(int index)
{
    constexpr const char *states[] = {QT_TRANSLATE_NOOP("SignState", "Signed"), QT_TRANSLATE_NOOP("SignState", "Signed again"),
                                      QT_TRANSLATE_NOOP("SignState", "Changed after signing"), QT_TRANSLATE_NOOP("SignState", "Not signed"),
                                      QT_TRANSLATE_NOOP("SignState", "Draft"), QT_TRANSLATE_NOOP("SignState", "Draft, changed after signing"),
                                      QT_TRANSLATE_NOOP("SignState", "Signed draft")};
    return index >= 0 && index < int(std::size(states)) ? QCoreApplication::translate("SignState", states[index]) : QString();
}
