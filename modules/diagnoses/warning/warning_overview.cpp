#include "modules/diagnoses/warning/warning_overview.h"
#include "core/facade/warning.h"

TfrmWarningOverView::TfrmWarningOverView(QWidget *parent) : RecordOverview(parent, tr("Warning"))
{
    helpContext = 3001;
    SetColumns({{"Text", tr("Text"), 200, &Warning::text},
                {"ATCCode", tr("ATC-code"), 60, &Warning::atcCode},
                DateColumn(tr("Date")),
                InitColumn(),
                SignColumn(),
                {"CanceledDate", tr("Discontinued"), 70, &Warning::canceledDate},
                Column<Warning>("Comment", tr("Comment"), 200, &Warning::comment).AutoWidth()});
    TreeList->SubTreeList->setUniformRowHeights(false);         // the last words can be an exception
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    const QString current = tr("Current"), discontinued = tr("Discontinued");
    // What warns in his other casebook can be ended here too.
    Rows->group = [=, this](const Warning &warning) { return warning.IsDiscontinued() ? discontinued : IsOwn(warning) ? current : doubleRegistered; };
    Rows->headings = {{current, true, true}, {doubleRegistered}, {discontinued, false, true}};
    signsTicked = false;
    OfferDiscontinue("btnCancelWarning");
    OfferPaste();
    AddTool("btnViewPopWarning", tr("Popup..."), "warning", [this] { OpenFrame(mcPopUp); });
}

void TfrmWarningOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    Tool("btnViewPopWarning")->setEnabled(std::ranges::any_of(Rows->Records(), [](const Warning &warning) { return !warning.IsDiscontinued(); }));
}

DiscontinueForm TfrmWarningOverView::Discontinuing(const RecordRows &record)
{
    const auto warning = FromRow<Warning>(record);
    return {.name = "frmCanceledWarning", .caption = tr("Discontinue warning"),
            .rows = {{tr("Text:"), warning.text}, {tr("ATC-code:"), warning.atcCode}, {tr("ATC description:"), warning.atcCodeDesc}},
            .promptsForReason = true, .announcesNewRow = true, .helpContext = 3009};
}

QList<MiniGroup> TfrmWarningMini::Load(int)
{
    MiniGroup group{.widths = {70, 70, 200}};
    for (const Warning &warning : FromRows<Warning>(Module().OfPatient(&IWarning::GetLatestWarnings, 0)))
        group.rows << QStringList{ShownText(warning.dataDate.ToQDate()), warning.atcCode, warning.text};
    return WithWholeTexts({group});
}

#include "moc_warning_overview.cpp"
