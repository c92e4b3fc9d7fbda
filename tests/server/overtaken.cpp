#include "core/facade/address.h"
#include "core/facade/caseplan.h"
#include "core/facade/classadmin.h"
#include "core/facade/economy/ecreport.h"
#include "core/facade/prescriptions/presc.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/facade/report.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/run/run.h"

namespace {
using Work = std::function<void()>;
using Open = Work (*)(const Ticket &ticket);            // reads what is shown; its answer saves a change of that

template<class I> std::shared_ptr<I> Of() { return Remote<I>::CreateRemote("localhost"); }

Recordset Renamed(Recordset rows, const char *field)
{
    rows.Set(field, "Mine");
    rows.Post();
    return rows;
}

template<class I> Work DeletesTemplates(const Ticket &ticket, int list)
{
    const int version = Of<I>()->GetTemplateList(ticket, list).Int("RowVersion");
    return [=] { Of<I>()->DeleteTemplateList(ticket, list, version); };
}
}

class TestOvertaken : public QObject {
    Q_OBJECT

private slots:
    // Two workstations show the same, and both change it: the second one is refused also when the first is still writing.
    void theSecondChangeIsRefused_data()
    {
        QTest::addColumn<QString>("table");
        QTest::addColumn<Open>("open");
        const auto add = [](const char *table, Open open) { QTest::newRow(table) << table << open; };
        add("OccasionTemplate", [](const Ticket &t) -> Work {
            const int version = Of<IOccasionTemplate>()->GetTemplates(t, CaseBookID(7)).Int("RowVersion");
            return [=] { Of<IOccasionTemplate>()->DeleteOccasionTemplate(t, 1, version, 0); };
        });
        add("EcReport", [](const Ticket &t) -> Work {
            return [=, row = Renamed(Of<IEcReport>()->GetReport(t, 1), "Name")] { Of<IEcReport>()->SaveReports(t, row); };
        });
        add("ReportDef", [](const Ticket &t) -> Work {
            const int id = Of<IReport>()->GetReportDefs(t, "Warning_List1").Int("ReportDefID");
            return [=, row = Renamed(Of<IReport>()->GetReportDef(t, id), "Name")] { Of<IReport>()->SaveReportDef(t, row); };
        });
        add("DocForm", [](const Ticket &t) -> Work {
            const int id = Of<IReport>()->GetForms(t).Int("DocFormID");
            return [=, row = Renamed(Of<IReport>()->GetForm(t, id), "FormName")] { Of<IReport>()->SaveForm(t, row); };
        });
        add("SchoolClass", [](const Ticket &t) -> Work {
            return [=, row = Renamed(Of<IClassAdmin>()->GetClass(t, SchoolClassID(1)), "Name")] { Of<IClassAdmin>()->SaveClass(t, row); };
        });
        add("PrescSVTemplateList", [](const Ticket &t) { return DeletesTemplates<IPrescSV>(t, 1); });
        add("PrescTemplateList", [](const Ticket &t) { return DeletesTemplates<IPresc>(t, 2); });
    }
    void theSecondChangeIsRefused()
    {
        QFETCH(QString, table);
        QFETCH(Open, open);
        SampleClinic clinic;
        const Ticket admin = clinic.Login("admin"), colleague = clinic.Login("nils");
        const Work save = open(admin);
        const QString change = QString("UPDATE %1 SET RowVersion = RowVersion + 1").arg(table);
        int refusal = -1;
        if (!WhileAnotherWrites(clinic, colleague, 0, [&](Call &call) { call.store.Run(change); }, [&] { refusal = ErrorOf(save); })) {
            clinic.Run(change);
            refusal = ErrorOf(save);
        }
        QCOMPARE(refusal, FacadeError::RowChanged({}).Number());
        QCOMPARE(ErrorOf(open(admin)), -1);             // who reads it again changes it
    }

    // What others name stays when it is deleted: whoever has it open would change it, and find it in no list.
    void whatAColleagueHasDeletedIsNotChanged()
    {
        SampleClinic clinic;
        const Ticket admin = clinic.Login("admin"), anna = clinic.Login("anna");
        const AddressID id(clinic.Value("SELECT PharmacyID FROM PrescSVPatient WHERE PharmacyID IS NOT NULL").toInt());
        const Recordset open = Renamed(Of<IAddress>()->GetAddress(anna, id), "City");
        Recordset deleted = Of<IAddress>()->GetAddress(admin, id);
        deleted.Delete();
        Of<IAddress>()->SaveAddress(admin, deleted);
        QCOMPARE(clinic.Value("SELECT Active FROM Address WHERE AddressID = ?", {id}).toInt(), 0);
        QCOMPARE(ErrorOf([&] { Of<IAddress>()->SaveAddress(anna, open); }), FacadeError::RowChanged({}).Number());
    }
};

TEST_CLASS(TestOvertaken)
#include "overtaken.moc"
