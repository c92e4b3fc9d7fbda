#pragma once
#include "controls/lists/rowmodel.h"
#include "frames/rowfilters.h"

// What the lists of a centre's children share.

struct CentreChild {
    QString id, centre, name, sex, codeNumber, codeNumberType, userStr, comment;
    int version = 0;
    PatientID patientID;
    DateTime birthDate, end;

    QString Number() const;
    QString Responsible() const { return userStr.left(userStr.size() - 1); }
    static constexpr auto Fields()
    {
        using R = CentreChild;
        return std::tuple{Field{"CCItemID", &R::id}, Field{"Version", &R::version}, Field{"ChildCareCentralName", &R::centre}, Field{"Name", &R::name},
                          Field{"Sex", &R::sex}, Field{"CodeNumber", &R::codeNumber}, Field{"CodeNumberType", &R::codeNumberType}, Field{"UserStr", &R::userStr},
                          Field{"Comment", &R::comment}, Field{"PatientID", &R::patientID}, Field{"BirthDate", &R::birthDate}, Field{"EndDate", &R::end}};
    }
};

Recordset CentresOfSession();                                               // the unit's own, or else all
Recordset ChildrenOfCentre(AddressID centre, int responsible, DateTime date);       // 0: of all responsibles

// Drop-down lists. Filling and choosing by these tell nobody: handlers listen to "activated".
void FillCentres(QComboBox *list, DateTime date, AddressID chosen);         // a closed one while it has children on that day
void FillResponsibles(QComboBox *list, AddressID centre, const QStringList &first, int chosen = 0, bool former = true);      // the first ones carry 0
inline AddressID ChosenAddress(const QComboBox *list) { return AddressID(ChosenNumber(list)); }

inline QString InOneLine(QString text) { return text.remove('\r').replace('\n', ' '); }
