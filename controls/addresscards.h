#pragma once
#include "core/session/person.h"

// One line of a card.
struct AddressCardItem {
    QString name, value;
    QString caption;                                    // empty: the name is the caption, unless it begins with "_"
    QIcon image;                                        // before the value
    QList<std::pair<QIcon, QString>> marks;             // behind the value: picture and text; the text is written where there is no picture
    QColor color;                                       // of the value; none: that of the text
    bool clickable = false;
};

// Some lines about a person, to read and to copy from. An item without a name is a gap.
class TZVCustomAddressCard : public QWidget {
    Q_OBJECT
public:
    explicit TZVCustomAddressCard(QWidget *parent = nullptr);

    void SetItems(const QStringList &items);            // "Codenumber=", "_Name=Anna Berg", ""
    int GetItemCount() const { return int(items_.size()); }
    AddressCardItem &Item(int index);                   // change items only within an update
    AddressCardItem &Item(const QString &name);
    QString GetValue(const QString &name) const;
    void SetValue(const QString &name, const QString &value);
    void SetCaption(const QString &name, const QString &caption);
    void SetHideEmptyItems(bool on);
    void BeginUpdate() { ++updates_; }
    void EndUpdate();
    virtual void Clear();                               // the values, images and marks

signals:
    void ItemClick(const AddressCardItem &item);

protected:
    std::function<void(AddressCardItem &item)> onCustomDrawItem_;

private:
    void Show();
    QWidget *MakeValue(const AddressCardItem &item);
    QList<AddressCardItem> items_;
    QPointer<QWidget> lines_;
    int updates_ = 0;
    bool hideEmpty_ = false;
};

// The general card. It is as high as the lines that it shows.
class TZVAddressCard : public TZVCustomAddressCard {
    Q_OBJECT
public:
    using TZVCustomAddressCard::TZVCustomAddressCard;
    // Called for each item before it is shown, with a copy whose image, colour or link the handler may change.
    void SetOnCustomDrawItem(std::function<void(AddressCardItem &item)> handler);
};

class TZVPatientAddressCard : public TZVCustomAddressCard {
    Q_OBJECT
public:
    explicit TZVPatientAddressCard(QWidget *parent = nullptr);
    PatientID GetPatientID() const { return patient_; } // -1 for none
    QString GetCodeNumber() const { return GetValue("Codenumber"); }
    QString GetPatientName() const { return GetValue("Name"); }
    QString GetMobile() const { return GetValue("Mobile"); }    // several numbers are parted by ";"
    void Clear() override;

private:
    friend void FillPatientCard(TZVPatientAddressCard *card, const TZVPatient &patient);
    PatientID patient_{-1};
};

void InitPatientCard(TZVPatientAddressCard *card);      // a click on the name shows what is known of the patient
void FillPatientCard(TZVPatientAddressCard *card, const TZVPatient &patient);       // nobody clears the card
void SetShowPatientInformation(std::function<void(PatientID patient)> show);        // the shell knows how

class TZVUserCard : public TZVCustomAddressCard {
    Q_OBJECT
public:
    explicit TZVUserCard(QWidget *parent = nullptr);
    void SetName(const QString &text) { SetValue("_Name", text); }
    void SetTitle(const QString &text) { SetValue("Title", text); }
    void SetUnit(const QString &text) { SetValue("_Unit", text); }
    void SetPhone(const QString &text) { SetValue("Phone", text); }
};
