#pragma once
#include "controls/dragobject.h"
#include "core/base/record.h"
#include "formats/xml/patientattributes.h"
#include "frames/listof.h"

class TZVDropDownMonthCalendar;

struct CardRead {
    int id = 0;
    DateTime created;
    PatientID patientID;                        // none: the clinic does not know the card's number
    QString cardName, codeNumber, name, card;
    UserDataID handledBy;
    bool booked = false, arrived = false;

    static constexpr auto Fields()
    {
        using R = CardRead;
        return std::tuple{Field{"CRID", &R::id}, Field{"Created", &R::created}, Field{"PatientID", &R::patientID}, Field{"PatientName", &R::cardName},
                          Field{"CodeNumber", &R::codeNumber}, Field{"Name", &R::name}, Field{"XmlData", &R::card},
                          Field{"HandledBy", &R::handledBy}, Field{"Booked", &R::booked}, Field{"Arrived", &R::arrived}};
    }
};

// The cards of one day, by what has become of their patients.
class TfrmCardReaderOverView : public ListOf<CardRead> {
    Q_OBJECT

public:
    explicit TfrmCardReaderOverView(QWidget *parent);
    void LoadUserSettings(TRegItem *settings) override;
    std::optional<bool> CanCopy() override { return CanCopyRow(Current()); }
    void ClipboardCopy() override;
    std::optional<TzvDragObject> DragObject() const;

protected:
    std::vector<CardRead> Load() override;
    void Preview(const CardRead &) override {}
    void Open(const CardRead &) override {}
    void DeleteRows(const std::vector<CardRead> &rows) override;
    void UpdateButtons() override;

private:
    static QList<Column<CardRead>> Columns();
    Exchange BuildExchange(const CardRead &read, const QString &type) const;
    Recordset Stored(const CardRead &read);     // no row when a colleague has deleted it, and the user is told
    static TZVPerson HolderOf(const CardRead &read);        // as the card names him
    // For all that leaves this list with its patient. He is whom the card's number finds, and can have been registered with a mistyped one: where the card
    // names somebody else, the user is asked.
    std::function<void()> WithHolder(std::function<void(const CardRead &)> work);
    void Book(const CardRead &read);
    void Handle(const CardRead &read);
    PatientAttributes::TXMLPatientAttributes FillPatientFromCard(const CardRead &read);

    TZVDropDownMonthCalendar *const ddcalSelectedDate;
};
