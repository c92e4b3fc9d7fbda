#pragma once
#include "formats/xml/childdevelopment.h"
#include "framework/customsettings.h"

// What is examined at each age. This one table gives the forms, the pages of defaults, the rendered table and the grid. Its texts are
// stored with the examinations and are Swedish in every language of the program.

enum DevelopmentCategory { dcNone, dcThickMovement, dcFineMovement, dcCommunicationAndPlay, dcSenceDevelopment, dcLanguage, dcAudio, dcVision, dcRU };

QString GetCategoryCaption(int category);               // empty for any other number
DevelopmentCategory CategoryFromElementName(const QString &name);
QStringList AnswersOf(DevelopmentCategory category);    // the first one is empty
ChildDevelopmentXML::TXMLDevelopmentItemList ItemsOf(const TXMLChildDevelopmentXSD &document, DevelopmentCategory category);

struct AgeStepRow {
    DevelopmentCategory category;
    QString text;
    const char *stem, *checkBox;        // "cmb" and "mem" stand before the stem
};

struct AgeStep {
    QString name;
    const char *frame, *settingsValue;
    QList<AgeStepRow> rows;             // by category; "R/U" is the last one
};

constexpr int ageStepCount = 9;
const AgeStep *FindAgeStep(int examType);               // from 1; none for any other number
QString GetExamTypeName(int examType);

// An item as it is stored.
struct ExaminationItem {
    DevelopmentCategory category = dcNone;
    int place = 0;                      // among those of its category
    QString name, value, comment;
    bool remark = false;

    QString Text() const { return (remark ? "*" : "") + value + ' ' + name; }
};
QList<ExaminationItem> ReadItems(const TXMLChildDevelopmentXSD &document);              // in the order of the document
// One for each row of the step. An item that the document lacks leaves its row empty.
QList<ExaminationItem> ItemsOfRows(const AgeStep &step, const TXMLChildDevelopmentXSD &document);

// The user's default answers: for each row of a step but "R/U" the place of the answer in its list. None are stored at first.
using TChildDevSettingValuesArray = QList<int>;

class TZVChildDevelopmentSettings : public TZVCustomSettings {
public:
    using TZVCustomSettings::TZVCustomSettings;
    TChildDevSettingValuesArray GetValues(const AgeStep &step) const;
    void SetValues(const AgeStep &step, const TChildDevSettingValuesArray &values) const;
};
TRegItem *GetChildDevelopSettingsNode();
