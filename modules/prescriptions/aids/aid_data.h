#pragma once
#include "core/base/amount.h"
#include "core/facade/prescriptions/aidprov.h"
#include "modules/prescriptions/common.h"
#include "modules/record/recordmodule.h"

// An aid or provision, and how it is prescribed. Of DataRow it has what its recordset has.
struct TZVArticle : DataRow {
    int sortOrder = 0;
    QString name, articleNo, size, groupCode, characteristic;
    QString dd;                         // consumption in a day, or instruction for use
    int quantity = 0, dispenses = 0, interval = 0;
    QString intervalPeriod, comment, strengthText, quantityText;
    bool benefit = false;
    bool substitute = false;            // despite its name: not interchangeable
    QDate dispenseBefore, validPeriod;

    // Of its register, and not stored
    int registerID = 0;
    Amount price;
    QString package, manufacturer, assortmentCode;

    QString FullName() const { return characteristic.isEmpty() ? name : name + ", " + characteristic; }

    static constexpr auto Fields()
    {
        using R = TZVArticle;
        return std::tuple{
            Field{"SortOrder", &R::sortOrder}, Field{"Name", &R::name}, Field{"ArticleNo", &R::articleNo}, Field{"Size", &R::size},
            Field{"GroupCode", &R::groupCode}, Field{"Characteristic", &R::characteristic}, Field{"DD", &R::dd},
            Field{"Quantity", &R::quantity}, Field{"Dispenses", &R::dispenses}, Field{"Interval", &R::interval},
            Field{"IntervalPeriod", &R::intervalPeriod}, Field{"Benefit", &R::benefit}, Field{"Comment", &R::comment},
            Field{"StrengthText", &R::strengthText}, Field{"QuantityText", &R::quantityText}, Field{"Substitute", &R::substitute},
            Field{"DispenseBefore", &R::dispenseBefore}, Field{"ValidPeriod", &R::validPeriod}};
    }
};

struct TZVAidSettings {
    int aidRegister = 0, provisionRegister = 0;         // chosen last; below 0: SIL
    int outputType = 0;
    bool showPrinterSettings = false;

    static constexpr auto Fields()
    {
        using S = TZVAidSettings;
        return std::tuple{Field{"AidRegister", &S::aidRegister}, Field{"ProvisionRegister", &S::provisionRegister},
                          Field{"OutputType", &S::outputType}, Field{"ShowPrinterSettings", &S::showPrinterSettings}};
    }
};

// Aids ("A") and provisions ("P"). A record has its articles as its one child.
class TZVAidData : public RecordModuleBase {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miAidProvisions, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVAidData(QObject *container);

    TCopyPrescList CopyList;            // its kinds are "A" and "P"; each form takes those of its own
    int ChosenLine = 0;                 // the article that is to be edited; none: the last

    static bool IsPrevious(DateTime date) { return Today() - date.Day() >= 365.25; }
    void OpenPatientInfo();
    void PrintArticles(const QString &reportItem);

    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    QMenu *GetNavigatorPopupMenu(const TZVNavigatorItem &node, bool &useDefault) override;
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    bool ProcessDataRow(DataRowID id) override;

protected:
    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override;
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;

private:
    QMenu PopupNavigatorMenu;
};
