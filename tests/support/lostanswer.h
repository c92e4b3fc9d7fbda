#pragma once
#include "core/facade/answerlost.h"
#include "core/facade/drfacade.h"
#include "core/facade/errors.h"

// Records of one class are stored, and the line drops before the server says so.
class LostAnswer {
public:
    explicit LostAnswer(const char *classID) : classID_(classID), server_(CreateDataRowFacade(classID, "localhost"))
    {
        before_ = RemoteClasses::Provide(classID, [this](const QString &) { return std::make_shared<Line>(server_); });
    }
    ~LostAnswer() { RemoteClasses::Provide(classID_, before_); }
    Q_DISABLE_COPY_MOVE(LostAnswer)

private:
    class Line : public IDRFacade {
    public:
        explicit Line(std::shared_ptr<IDRFacade> server) : server_(std::move(server)) {}
        DataRowID SaveDataRows(const Ticket &ticket, const Recordset &rows) override
        {
            server_->SaveDataRows(ticket, rows);
            throw AnswerLost(erNotConnected, "Look whether it was saved before you save again.");
        }
        Recordset NewDataRow(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) override
        {
            return server_->NewDataRow(ticket, patient, caseBook, unit);
        }
        Recordset GetDataRows(const Ticket &ticket, CaseBookID caseBook, PatientID patient) override { return server_->GetDataRows(ticket, caseBook, patient); }
        Recordset GetDataRow(const Ticket &ticket, DataRowID row) override { return server_->GetDataRow(ticket, row); }
        void SignDataRow(const Ticket &ticket, DataRowID row, int version) override { server_->SignDataRow(ticket, row, version); }
        Recordset GetDataRowVersion(const Ticket &ticket, DataRowID row, int version) override { return server_->GetDataRowVersion(ticket, row, version); }

    private:
        std::shared_ptr<IDRFacade> server_;
    };

    const char *const classID_;
    const std::shared_ptr<IDRFacade> server_;
    RemoteClasses::Make before_;
};
