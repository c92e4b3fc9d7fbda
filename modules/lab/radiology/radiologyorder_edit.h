#pragma once
#include "core/base/amount.h"
#include "formats/xml/radiologyorder.h"
#include "modules/lab/radiology/structured.h"

class TZVTimePicker;
class TZVTreeListRow;

// A folder or an examination of a radiology unit's catalogue.
struct RadiologyItem {
    int id = 0, parent = 0;
    bool folder = false;
    QString name, code, location, description, infoURL;
    std::optional<Amount> price;
    bool requiredLocation = false, requiredCreatinin = false, requiredLengthWeight = false;
    int maxCreatininAge = 30;

    static constexpr auto Fields()
    {
        using R = RadiologyItem;
        return std::tuple{Field{"ItemID", &R::id}, Field{"ParentItemID", &R::parent}, Field{"Folder", &R::folder}, Field{"Name", &R::name},
                          Field{"Code", &R::code}, Field{"Location", &R::location}, Field{"Description", &R::description}, Field{"InfoURL", &R::infoURL},
                          Field{"Price", &R::price}, Field{"RequiredLocation", &R::requiredLocation}, Field{"RequiredCreatinin", &R::requiredCreatinin},
                          Field{"RequiredLengthWeight", &R::requiredLengthWeight}, Field{"MaxCreatininAge", &R::maxCreatininAge}};
    }
};

// Catalogue and examinations stand in radiologyorder_edit.cpp; patient data, checks and the document in radiologyorder_save.cpp.
class TZVRadiologyOrder1 : public StructuredEditor {
    Q_OBJECT

public:
    TZVRadiologyOrder1(QWidget *owner, TZVParty *party);

    QString GetExtension() const override { return "~R1"; }
    QByteArray SaveToStream() override { return Written(false).OwnerDocument().Bytes(); }
    bool CanSave(QString &message, bool &show) override;
    bool CanSend() const override;
    void Print() override;
    TAttachmentKinds GetAllowedAttachmentKinds() const override { return {}; }
    bool CanChangeAddress(AddressID address) override;
    void AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow) override;
    void SetAddressText(const QString &text) override;
    QList<AddressID> GetAllowedAddressIDs() const override;

private:
    enum PatientValues { pvLengthWeight = 1, pvCreatinin = 2, pvAll = pvLengthWeight | pvCreatinin };

    QWidget *MakeOrderPage();
    void LoadCatalogues();
    bool MayDeleteExaminations() const;
    void CatalogueChanged();
    void FilterExaminations();
    void LoadFolderItems(TZVTreeListRow *folder);       // none: the top level
    TZVTreeList *ShownList() const;
    const RadiologyItem *FocusedItem() const;
    void ShowDetails();
    void AddFocused();
    void AppendExamination(const RadiologyItem &item);
    void ExaminationsChanged();
    void UpdateTotalCost();
    QList<RadiologyItem> Examinations() const;          // as their cells stand

    QWidget *MakeInfoPage();
    void FetchPatientValues(int kinds);
    bool CheckDates();
    bool CheckMandatoryFields();
    void Load(const QByteArray &content) override;
    RadiologyOrder::TXMLRadiologyOrder Written(bool forPaper) const;
    std::array<std::pair<const char *, QPlainTextEdit *>, 4> Memos() const;

    QTabWidget *PageControl, *PageExaminations;
    QComboBox *ComboLists;
    QLineEdit *EditFilter, *EditKreaValue;
    TZVTreeList *cxTreeExam1, *cxTreeExam2, *cxTLExam;
    QLabel *lblCost, *cxTotalCost;
    TZVHyperLinkLabel *HyperLbl;
    QPushButton *sbtnAddExamFromList, *ButtonExamNew, *ButtonExamRemove, *ButtonGetValues;
    QPlainTextEdit *memDescription, *MemoAnamnesis, *MemoQuestion, *MemoPreviousExam, *MemoReferral;
    QCheckBox *CheckPreliminaryWanted, *CheckImagesWanted, *CheckUrgent, *CheckPregnant;
    TZVDropDownMonthCalendar *DatePicker, *DateLastMenstruation, *DateKreatinin;
    TZVTimePicker *TimePicker;
    QDoubleSpinBox *cxSpinLength, *cxSpinWeight;
    TypedRows *medication_, *diagnoses_;

    int catalogue_ = 0;                                 // whose examinations are offered; as in ComboLists
    QSet<int> readOnlyCatalogues_;
    QList<RadiologyItem> items_;                        // folders first, then by name
    bool isReadOnly_ = false;
    int fetched_ = 0;                                   // PatientValues
};
