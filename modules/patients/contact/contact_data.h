#pragma once
#include "modules/record/recordmodule.h"

// That somebody saw, called or wrote to the patient.
struct Contact : DataRow {
    TermID termID;                                      // its type
    QString name;                                       // that of the type on its day
    QString comment;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"TermID", &Contact::termID}, Field{"Name", &Contact::name}, Field{"Comment", &Contact::comment}};
    }
};

struct TZVContactSettings {
    bool checkContactNewData = true;                    // asks for a contact when another record is saved
    TermID defaultContact;

    static constexpr auto Fields()
    {
        using S = TZVContactSettings;
        return std::tuple{Field{"CheckContactNewData", &S::checkContactNewData}, Field{"DefaultContact", &S::defaultContact}};
    }
    static TZVContactSettings Load();
    static void SetDefaultContact(TermID id);
};

class TZVContactNew;
class TZVFramesetContainer;

class TZVKontaktData : public RecordModule<Contact> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miContact, mfMini | mfSettings | mfCaseBook};
    explicit TZVKontaktData(QObject *container);

    Recordset GetContactTypes() const;
    void PostContactMessage(TZVApplicationEvents &from, const Recordset &contact);      // a new one that is stored

    QSize GetMiniSize(const QString &) const override { return {380, 90}; }
    void Activate() override;
    void DataRowNew(TModuleID sender) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowDeleted(TModuleID sender, DataRowID id) override;
    void DocumentationDateChanged() override { BeginAnew(); }
    void WorkForChanged() override { BeginAnew(); }

protected:
    void Preview(const Contact &contact, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Contact &contact, IDataRow &entry) override;

private:
    TZVFramesetContainer &CaseBook() const;
    void BeginAnew();
    void UpdateReminder();
    bool IsReminderWanted() const;
    bool HasServerContact() const;
    void ShowReminder();
    void HideReminder();
    void RemoveReminder();
    void ContactEntered();
    DataRow Head() const;               // of a record that is stored now
    void SaveContact(bool isSigned);

    std::optional<DataRow> stored_;     // the head of a new record that is stored, for the day and person for whom the casebook documents
    bool isSettled_ = false;            // the server has a contact for these, or the user has declined
    QPointer<TZVContactNew> reminder_;
};
