#pragma once
#include "modules/record/recordmodule.h"

struct StatusItem {
    TermID term;
    QString name, value, comment;
    bool isRemark = false;              // a finding to notice
    int sortOrder = 0;

    static constexpr auto Fields()
    {
        using I = StatusItem;
        return std::tuple{Field{"ItemID", &I::term}, Field{"ItemName", &I::name}, Field{"ItemValue", &I::value}, Field{"Comment", &I::comment},
                          Field{"Remark", &I::isRemark}, Field{"SortOrder", &I::sortOrder}};
    }
};

// An examination after a template. It keeps the names that template and items had then.
struct StatusCheck : DataRow {
    TermID form;
    QString formName, comment;
    std::vector<StatusItem> items;      // not in lists
    QString heading;                    // that it stands under in a grouped list

    static constexpr auto Fields()
    {
        return std::tuple{Field{"SectionID", &StatusCheck::form}, Field{"SectionName", &StatusCheck::formName}, Field{"Comment", &StatusCheck::comment}};
    }
};

// One item of one check, with its check.
struct StatusValue : StatusCheck {
    TermID term;
    QString name, value, itemComment;
    bool isRemark = false;
    int sortOrder = 0;

    static constexpr auto CommonFields() { return std::tuple_cat(DataRow::CommonFields(), StatusCheck::Fields()); }
    static constexpr auto Fields()
    {
        using V = StatusValue;
        return std::tuple{Field{"ItemID", &V::term}, Field{"ItemName", &V::name}, Field{"ItemValue", &V::value}, Field{"ItemComment", &V::itemComment},
                          Field{"Remark", &V::isRemark}, Field{"SortOrder", &V::sortOrder}};
    }
};

// "Mini-512:2+Admission¤7"
struct StatusMiniParams {
    TermID form;
    QString option, formName;           // "1" all items, "2" only the remarks; empty for a text that cannot be read
    CaseBookID caseBook{-1};

    static StatusMiniParams Split(QString text);
    QString Text() const;
};

class TZVStatusData : public RecordModule<StatusCheck> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miStatus, mfMini | mfSettings | mfCaseBook};
    explicit TZVStatusData(QObject *container);

    std::vector<StatusCheck> Read(const RecordRows &rows) const override;
    std::vector<StatusValue> GetValues() const;
    bool PrintStatusChecks(const QString &reportName, const QList<RecordRows> &checks, bool direct);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    TMiniModuleParam GetMiniModuleParams(int containerKind, const TMiniModuleParam &chosen) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    QMenu *GetNavigatorPopupMenu(const TZVNavigatorItem &, bool &) override { return PopupNavigatorMenu.get(); }

protected:
    void Preview(const StatusCheck &check, TfrmDataRowPreViewRich &preview) override;
    void Entry(const StatusCheck &check, IDataRow &entry) override;

private:
    const std::unique_ptr<QMenu> PopupNavigatorMenu = std::make_unique<QMenu>();
};
