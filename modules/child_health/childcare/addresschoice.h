#pragma once
#include "controls/layout.h"
#include "core/facade/childcare.h"

// The choice of a centre, a school or a place of child care, with its address. Administrators add one from the address book, or close it.
class AddressChoice : public QObject {
    Q_OBJECT

public:
    enum Kind { Centre, School, Place };
    AddressChoice(Kind kind, QObject *owner);

    QComboBox *const List;
    ui::Item Line(const QString &caption) const;        // for the form: the list and its buttons,
    ui::Item Address() const;                           // and what stands below them

    void Show(AddressID stored, const QString &name);   // that of the record is offered also when it is closed
    AddressID Chosen() const { return AddressID(List->currentData().toInt()); }
    void SetEnabled(bool on);

signals:
    void Changed();                                     // another one is chosen

private:
    void Fill(AddressID chosen);
    void ShowChosen();
    void Add();
    void Remove();
    void SetActive(AddressID address, bool active) const;

    const Kind kind_;
    QPushButton *const add_, *const remove_;
    QLabel *const lblAddress, *const lblZipCode;
    Recordset addresses_;
    AddressID kept_;
    QString keptName_;
};
