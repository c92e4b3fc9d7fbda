#pragma once
#include "controls/frames/selectzip.h"
#include "controls/layout.h"
#include "controls/rowmodel.h"
#include "controls/uihelpers.h"
#include "core/base/record.h"
#include "formats/xml/patientattributes.h"
#include "framework/moduleframe.h"

class TZVPatientattributes2Data;

// One of the pages on which a patient's data is edited. What the user changes reaches the server when the host saves all pages; their
// own part of that is Store.
class TZVEditPropertyFrame : public TZVModuleFrame {
    Q_OBJECT

public:
    PatientAttributes::TXMLPatientAttributes patientData;       // of another system, or none

    void SetPatientID(PatientID id) { patientID_ = id; }        // none while he is being registered
    PatientID GetPatientID() const { return patientID_; }
    bool IsModified() const { return modified_; }

    void Activate();                                    // the page is needed: reads its data the first time
    void Reload();                                      // and drops what was changed
    void LoadData();                                    // takes over patientData
    virtual bool Validate() { return true; }            // of a changed page; tells the user what is wrong
    void Save();                                        // what was changed; afterwards the page shows what is stored

signals:
    void OnChange();

protected:
    TZVEditPropertyFrame(QWidget *parent, const QString &caption, int help);

    TZVPatientattributes2Data &Module() const;
    virtual void Load() = 0;                            // reads and shows
    virtual void Store() = 0;                           // under the patient's id, which a new patient has by now
    virtual void TakePatientData(const PatientAttributes::TXMLPatient &patient) {}         // and calls Changed for what is new
    bool Changed();                                     // by the user; false while the page is filled

private:
    PatientID patientID_;
    bool loaded_ = false, modified_ = false;
};

// An empty choice first, then the active terms and the one that is stored.
void FillTerms(QComboBox *choice, Recordset terms, TermID stored);

// Terms that were not chosen are stored as null.
void ClearZeros(Recordset &row, const QList<const char *> &fields);

// Runs when the field of a postal code is left with another text, and at Enter.
void OnZipCode(QLineEdit *field, std::function<void()> lookUp);

// Fills in the place of the record's postal code. False when nothing was found or chosen.
template<class R> bool LookUpZipCode(R &record)
{
    TZVSelectZip zip{.ZipCode = record.zipCode.trimmed()};
    if (!zip.Lookup())
        return false;
    record.city = zip.City;
    record.state = zip.State;
    if constexpr (requires { record.cityCode; }) {
        record.district = zip.District;
        record.cityCode = zip.CityCode;
        record.districtCode = zip.DistrictCode;
        record.stateCode = zip.StateCode;
    }
    return true;
}

// A row of a page that edits several; its place among them tells which one it is, for new ones have no number yet.
struct PropertyRow {
    int place = 0;
};

// A page with a list of rows and the fields of the chosen one.
template<class R> class PropertyRows : public TZVEditPropertyFrame {
protected:
    PropertyRows(QWidget *parent, const QString &caption, int help, const char *listName, const QList<Column<R>> &columns)
        : TZVEditPropertyFrame(parent, caption, help), list(new TZVTreeList), model(list, columns, &R::place)
    {
        list->setObjectName(listName);
        list->SubTreeList->SetSortByHeader(false);
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
            if (IsIdle())
                ShowRow();
        });
        bind.OnChanged(this, [this] {
            if (!HasRow() || !Changed())
                return;
            const R before = record;
            bind.Read(record);
            RowRead(before);
            WriteRow();
        });
    }

    TZVTreeList *const list;
    RowModel<R> model;
    Bind<R> bind;
    Recordset rows;                                     // of the patient, as far as the list has them
    R record;                                           // the chosen one

    bool HasRow() const { return model.Current(); }
    virtual void FillChoices() {}                       // for the record, before it is shown
    virtual void RowRead(const R &before) {}            // the record has what stands in the fields
    virtual void RowShown() {}                          // another row, or another state of it; which fields are enabled

    void ShowRows(int chosen = 0)                       // -1: the last
    {
        FillList();
        {
            const Busy busy(this);
            if (const int count = list->GetRowCount())
                list->SetSelectedRow(chosen < 0 ? count - 1 : std::min(chosen, count - 1));
        }
        ShowRow();
    }
    void WriteRow()                                     // after the page has changed the record
    {
        ToRow(record, rows);
        if constexpr (requires { R::Terms(); })
            ClearZeros(rows, R::Terms());
        rows.Post();
        FillList();
        RowShown();
    }
    void AddRow(const R &added)
    {
        rows.Append();
        rows.Set("PatientID", GetPatientID());
        ToRow(added, rows);
        rows.Post();
        ShowRows(-1);
    }
    void DeleteRow()
    {
        if (!HasRow() || !Changed())
            return;
        const int place = record.place;
        rows.Delete();
        ShowRows(place);
    }
    void ShowRow()
    {
        const Busy busy(this);
        const R *const chosen = model.Current();
        record = chosen ? *chosen : R();
        if (chosen)
            rows.MoveTo(record.place + 1);
        FillChoices();
        bind.Show(record);
        RowShown();
    }
    // Rows that were added while the patient had no number yet.
    void WritePatientID()
    {
        Recordset all = rows;
        all.SetFiltered(false);
        for (all.First(); !all.Eof(); all.Next())
            if (all.Get<PatientID>("PatientID") != GetPatientID())
                all.Set("PatientID", GetPatientID());
        all.Post();
    }

private:
    void FillList()
    {
        const Busy busy(this);
        std::vector<R> records = FromRows<R>(rows);
        for (int i = 0; i < int(records.size()); ++i)
            records[i].place = i;
        model.Load(std::move(records));
    }
};
