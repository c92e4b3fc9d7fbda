#include "modules/diagnoses/vaccination/vaccination_reaction.h"

TfrmReaction::TfrmReaction(QWidget *owner, const Vaccination &vaccination) : TZVStoredPosForm(owner, "frmReaction")
{
    using namespace ui;
    setWindowTitle(tr("Adverse reaction"));
    helpContext = HelpContext(18007);
    QFormLayout *const about = form();
    AddValue(about, "lblDataVaccine", tr("Vaccine:"), vaccination.name);
    AddValue(about, "lblDataLot", tr("Lot number:"), vaccination.batchNr);
    AddValue(about, "lblDataManu", tr("Manufacturer:"), vaccination.manufacturer);
    AddValue(about, "lblDataInjNr", tr("Injection number:"), vaccination.Dose());
    const Item date = bind_("calReportDate", tr("&Report date:"), &Reaction::reported), active = bind_("chkActive", tr("&Active"), &Reaction::isActive),
               comment = bind_("memReportComment", tr("C&omment:"), &Reaction::comment);
    setLayout(column(about, date, active, comment, ButtonRow()));
    on(bind_.FieldOf<QCheckBox>(&Reaction::isActive), &QCheckBox::toggled, this, [=](bool on) {
        date.widget->setEnabled(on);
        comment.widget->setEnabled(on);
    });

    reaction_.comment = vaccination.sideEffectComment;
    if (!vaccination.sideEffectReported.IsEmpty())
        reaction_.reported = vaccination.sideEffectReported;
    bind_.Show(reaction_);
}

TfrmReaction::Reaction TfrmReaction::GetReaction()
{
    bind_.Read(reaction_);
    return reaction_;
}

#include "moc_vaccination_reaction.cpp"
