#pragma once
#include "core/facade/remote.h"

// A user's tasks and their categories. Those of another user: erWrongUser.
class IToDo {
public:
    static constexpr char remoteName[] = "IToDo";
    virtual ~IToDo() = default;
    using Task = std::array<Recordset, 2>;              // the task; its links: JournalTypeID, DataRowID, ModuleID

    // Completed ones too; with PriorityOrder, AttachmentCount, PatientName, CodeNumber, CodeNumberType, BirthDate.
    virtual Recordset GetToDoList(const Ticket &ticket, UserID user) = 0;
    virtual Task GetToDo(const Ticket &ticket, int task) = 0;
    virtual Task NewToDo(const Ticket &ticket) = 0;
    virtual int SaveToDo(const Ticket &ticket, const Recordset &task, const Recordset &links) = 0;      // these links in place of the former
    virtual void DeleteToDo(const Ticket &ticket, const Recordset &task) = 0;                           // whose row was deleted
    virtual Recordset GetCategories(const Ticket &ticket) = 0;
    virtual Recordset NewCategory(const Ticket &ticket) = 0;
    virtual Recordset GetCategory(const Ticket &ticket, int category) = 0;
    virtual int SaveCategory(const Ticket &ticket, const Recordset &category) = 0;                      // deletes too
    virtual bool HasToDos(const Ticket &ticket, UserID user, PatientID patient) = 0;                    // completed ones count; patient 0: any
    virtual Recordset GetMiniToDoList(const Ticket &ticket, UserID user, PatientID patient) = 0;        // open and begun; patient 0: all
};

using CoToDo = Remote<IToDo>;
