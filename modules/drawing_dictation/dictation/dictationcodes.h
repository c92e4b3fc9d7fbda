#pragma once
#include "modules/record/datarow.h"

// What only the server writes of a dictation, and what the list of a unit adds.
struct DictationRow : DataRow {
    int recordingID = 0;
    UserDataID createdBy;               // of this version
    QString journalName, patientName, codeNumber, codeNumberType;
    DateTime birthDate;

    static constexpr auto CommonFields()
    {
        using D = DictationRow;
        return std::tuple_cat(DataRow::CommonFields(),
                              std::tuple{Field{"RecordingID", &D::recordingID}, Field{"CreatedBy", &D::createdBy}, Field{"JournalName", &D::journalName},
                                         Field{"PatientName", &D::patientName}, Field{"CodeNumber", &D::codeNumber},
                                         Field{"CodeNumberType", &D::codeNumberType}, Field{"BirthDate", &D::birthDate}});
    }
};

struct Dictation : DictationRow {
    QString name;                       // of its template
    int templateID = 0;
    QString status, priority, comment, instruction;
    int duration = 0;                   // seconds

    static constexpr auto Fields()
    {
        using D = Dictation;
        return std::tuple{Field{"Name", &D::name}, Field{"TemplateID", &D::templateID}, Field{"Status", &D::status}, Field{"Priority", &D::priority},
                          Field{"Comment", &D::comment}, Field{"Instruction", &D::instruction}, Field{"Duration", &D::duration}};
    }
};

// The way of a dictation from the clinician to the secretary: "D", "F", "T", "X".
enum DictationStatus { dsStarted, dsCompleted, dsTranscribing, dsTranscribed, dsUnknown };

DictationStatus StatusCodeToIndex(const QString &code);
QString StatusIndexToCode(int index);
QString StatusCodeToText(const QString &code);          // these are empty for an unknown code
QString PriorityCodeToText(const QString &code);
QString DictationUseCaption(const QString &status);     // of the button that goes on with it, also with one that was completed by mistake
QString DictationLengthText(int seconds);               // "62:05"

// Opens its casebook and goes on dictating or, in the clinician's name and at his date, transcribing.
QString BuildWorkWithDictationCommand(const Dictation &dictation);
bool IsInMyWorkFlow(const class TZVModuleParamCommand &command);
