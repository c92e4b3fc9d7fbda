#pragma once
#include "modules/lab/lab_catalog.h"
#include "modules/lab/lab_data.h"
#include "modules/record/recordedit.h"

// What the editors of orders and of results share: the laboratory with its catalogue, and a save that works on copies.
// 'rows' stay as they were read; the form holds what is edited.
class LabEdit : public RecordEditBase {
    Q_OBJECT

public:
    bool Save() override;

protected:
    LabEdit(QWidget *parent, LabCatalog::Use use, const QString &newCaption, const QString &editCaption);
    TZVLabData &Module() const { return static_cast<TZVLabData &>(RecordEditBase::Module()); }

    // Hooks
    virtual void Open() = 0;                            // shows 'rows', new or stored; again after each save
    virtual bool Check() = 0;                           // false: the user was told why not
    virtual void Write(RecordRows &copy) = 0;           // own fields and rows below; the laboratory of a new record is there already
    virtual void ShowCatalog() = 0;                     // 'catalog' is another one
    virtual bool HasAnalyses() const = 0;               // that a new record loses when it goes to another laboratory
    virtual void DropAnalyses() = 0;

    RecordRows Edited();                                // the record as it would be stored
    // The order that a new result answers, in 'order'. False: it is gone, and the frame has closed.
    bool FindAnsweredOrder(std::optional<LabOrder> &order);
    std::vector<TSampleResultRec> SamplesToAnswer(const LabOrder &order, DateTime day) const;       // with the units of the catalogue

    struct TLabAndCatalog {
        LabAddress lab;
        int catId = 0;                                  // 0: it has none
        bool sendEnabled = false;
    };
    struct Complaints {
        QString noLabs, noCatalog;
        TMsgDlgType type;
    };
    // Offers the catalogues of the record's own laboratory; without one those of all. False: there is none, and the frame has closed.
    bool LoadLabs(const LabRecord *record, const Complaints &complaints);
    TLabAndCatalog ChosenLab() const { return labs_.value(chosen_); }
    bool HasCatalog() const { return ChosenLab().catId; }

    QComboBox *const cmbLab;                            // "Laboratory:"
    LabCatalog catalog;

private:
    void Prepare(RecordRows &opened) override;
    DataRowID StoreRows() override { return Module().SaveRows(Edited()); }
    void cmbLabPropertiesChange();
    void ShowRecord() override {}
    void StoreInputs() override {}
    void ApplySizes() override {}
    bool IsBlank() const override { return false; }
    void ShowInList(TZVTreeListRow &) const override {}

    const LabCatalog::Use use_;
    QList<TLabAndCatalog> labs_;                        // as cmbLab has them
    int chosen_ = -1;                                   // whose catalogue is shown
};
