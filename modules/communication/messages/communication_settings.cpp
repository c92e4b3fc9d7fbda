#include "modules/communication/messages/communication_settings.h"
#include "core/facade/document.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "modules/communication/messages/communication_data.h"

TZVCommunicationSettingsFrame::TZVCommunicationSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Communication"))
{
    using namespace ui;
    using S = TZVCommunicationSettings;
    helpContext = 112006;
    setLayout(column(
        group(tr("Default document headline"), row(bind("cmbHeading", {}, &S::defaDocHeader, Wide::Name))),
        group(tr("Default Radiology result headline"), row(bind("cmbRadResHead", {}, &S::defaRadResHeader, Wide::Name))),
        group(tr("Default General referral headline"), row(bind("cmbGenRefHead", {}, &S::defaGenRefHeader, Wide::Name))),
        group(tr("Confirmation on sending message"),
              bind("cbxConfToSend", tr("When added to 'To send' list"), &S::confToSend),
              bind("cbxConfOutBox", tr("When message sent"), &S::confOutBox)),
        group(tr("Default CaseBook"), row(bind("cmbZRKCaseBook", {}, &S::defaCaseBook, Wide::Name))),
        stretch()));
}

void TZVCommunicationSettingsFrame::LoadSettings()
{
    using S = TZVCommunicationSettings;
    if (!IsLoaded()) {
        const WaitCursor wait;
        for (const auto heading : {&S::defaDocHeader, &S::defaRadResHeader, &S::defaGenRefHeader})
            FillHeadings(bind.FieldOf<QComboBox>(heading));
        QComboBox *const caseBooks = bind.FieldOf<QComboBox>(&S::defaCaseBook);
        caseBooks->clear();
        caseBooks->addItem({}, -1);
        for (Recordset rows = Ask(&IFrameSet::GetJournalTypes, FrameData()->unitID); !rows.Eof(); rows.Next())
            if (rows.Int("AccessType") == alAll)
                caseBooks->addItem(rows.Text("Name"), rows.Int("JournalTypeID"));
    }
    RecordSettings::LoadSettings();
}

void FillHeadings(QComboBox *list)
{
    const QSignalBlocker quiet(list);
    list->clear();
    try {
        for (Recordset rows = Ask(&IDocument::GetDocumentTypes); !rows.Eof(); rows.Next())
            if (rows.Bool("Active"))
                list->addItem(rows.Text("TermName"), rows.Int("TermID"));
    } catch (const FacadeError &error) {
        if (error.Number() != erInsufficientRights)     // who may not use documents files none, but still has the other settings
            throw;
    }
    list->setCurrentIndex(-1);
}

#include "moc_communication_settings.cpp"
