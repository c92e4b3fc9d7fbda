#pragma once
#include "framework/module.h"
#include "modules/record/recordsettings.h"

// Which headings of the list are open at first.
struct TZVCardReaderDkSettings {
    bool waiting = true, notFound = true, handled = false, booked = false, arrived = false;

    static constexpr auto Fields()
    {
        using S = TZVCardReaderDkSettings;
        return std::tuple{Field{"Expand1", &S::waiting}, Field{"Expand2", &S::notFound}, Field{"Expand3", &S::handled}, Field{"Expand4", &S::booked},
                          Field{"Expand5", &S::arrived}};
    }
};

// Logs the health cards that the reader's program reports, and notes when the planner has booked one of their patients.
class TZVCardReaderData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miCardReader, mfSettings | mfMyWork};
    explicit TZVCardReaderData(QObject *container);

    void HandleCardRead(const QString &cardText);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    void OnPlannerBooking(const QString &text);

    QAction *act0BViewCardReader;
};

class TZVCardReaderSettingsFrame : public RecordSettings<TZVCardReaderDkSettings> {
    Q_OBJECT

public:
    explicit TZVCardReaderSettingsFrame(QWidget *parent);
};
