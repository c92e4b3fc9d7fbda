#pragma once
#include "core/facade/todo.h"
#include "framework/personalmodule.h"
#include "modules/worklists/common.h"

class TfrmPreViewRich;

struct ToDoTask {
    QString subject, description;
    QString priority;                   // "H", "M", "L"
    DateTime startDate, dueDate;

    static constexpr auto Fields()
    {
        using T = ToDoTask;
        return std::tuple{Field{"Subject", &T::subject}, Field{"Description", &T::description}, Field{"Priority", &T::priority},
                          Field{"StartDate", &T::startDate}, Field{"DueDate", &T::dueDate}};
    }
};

class TZVToDoData : public PersonalModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miToDo, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVToDoData(QObject *container);

    bool HasToDos() const;
    static void DeleteToDo(int id);
    void FillCategoryList(QComboBox *box, const QString &firstItem) const;
    void FillToDoPreview(TfrmPreViewRich &preview, int id) const;
    bool PrintToDo(const QString &reportName, bool direct, Recordset tasks) const;

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {380, 90}; }
    void AttachModuleBar(TZVImageViewList *bar) override;
    void Notify(int message, TModuleID sender, int value) override;
};
