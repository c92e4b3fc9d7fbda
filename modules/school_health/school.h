#pragma once
#include "controls/layout.h"
#include "core/facade/classadmin.h"
#include "core/session/ask.h"

class TfrmPreViewRich;
struct ListFont;

// What classes and absence share.
namespace school {
// A drop-down list of rows by their numbers. Filling and choosing tell nobody: handlers listen to "activated".
QComboBox *Choice(const char *name, ui::Wide width = ui::Wide::Usual);
void AddChoices(QComboBox *choice, Recordset rows, const char *idField, const char *nameField = "Name");    // and chooses none
void FillChoice(QComboBox *choice, const Recordset &rows, const char *idField, const char *nameField = "Name");
void FillSchools(QComboBox *choice, Recordset schools);             // those in use
void FillClasses(QComboBox *choice, SchoolYearID year, AddressID school, const QString &all = {});          // "all" stands first, as 0
inline void Choose(QComboBox *choice, int id) { choice->setCurrentIndex(choice->findData(id)); }
inline bool HasChoice(const QComboBox *choice) { return choice->currentIndex() >= 0; }
template<class ID = int> ID Chosen(const QComboBox *choice) { return ID(choice->currentData().toInt()); }
QString WhatToChoose(const QComboBox *school);                      // in a list that is empty for want of one
inline int StoredChoice(const QComboBox *choice) { return HasChoice(choice) ? Chosen(choice) : -1; }

// "All", "Girls" and "Boys".
class GenderChoice : public QGroupBox {
    Q_OBJECT

public:
    GenderChoice();
    int GetIndex() const { return buttons_.checkedId(); }
    void SetIndex(int index);
    bool Shows(const QString &sex) const;
    QString Text() const;               // for a printout: none for all

signals:
    void Click();

private:
    QButtonGroup buttons_;
};

Recordset SchoolsOfSession();                                       // the unit's own, or else all
Recordset WithRowDeleted(Recordset row, int version = -1);          // as the server wants what is to go; it refuses another version than this

bool Tell(const QString &text);                                     // false, for "return Tell(...)"
QString DayText(DateTime day);
QString PeriodText(const Recordset &row, const QString &between = "  -  ");
bool Holds(const Recordset &period, DateTime day);                  // one without an end holds all days that follow
bool Overlaps(const Recordset &one, const Recordset &other);
QString CodeNumberText(const Recordset &pupil);
int SexImage(const QString &sex);                                   // in Common_Images16
ListFont HighLightFont();
void SetHead(TfrmPreViewRich &preview, const char *icon, const QString &caption);

// The rows that a printout gets: the head of a record, which these have not, and the fields; filled from fields of other names.
Recordset PrintDataSet(const QList<FieldDef> &fields);
void CopyFields(Recordset &printed, const Recordset &row, const QList<std::pair<const char *, const char *>> &toFrom);
}
