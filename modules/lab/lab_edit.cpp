#include "modules/lab/lab_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "modules/lab/lab_settings.h"
#include "modules/record/privacy.h"

LabEdit::LabEdit(QWidget *parent, LabCatalog::Use use, const QString &newCaption, const QString &editCaption)
    : RecordEditBase(parent, newCaption, editCaption), cmbLab(ui::MakeField<QComboBox>("cmbLab", {}, ui::Wide::Name)), use_(use)
{
    cmbLab->setMaxVisibleItems(20);
    on(ChoiceBox::Of(cmbLab), &ChoiceBox::Settled, this, &LabEdit::cmbLabPropertiesChange);
}

void LabEdit::Prepare(RecordRows &opened)
{
    const bool ofResults = use_ == LabCatalog::forResults;
    if (IsNew() && ofResults)
        opened = Module().NewResult();
    if (TZVLabData::IsResult(opened) != ofResults)
        return CloseFrame();
    {
        const Busy busy(this);
        Open();
    }
    if (IsNew() && HasAnalyses())                       // those of an order: it can be saved as it is
        DataChanged();
}

bool LabEdit::FindAnsweredOrder(std::optional<LabOrder> &order)
{
    const DataRowID id(TZVModuleParamCommand(GetCommandParams()).params.GetValue("DataRowId").toInt());
    if (!IsNew() || !id)
        return true;
    const RecordRows stored = FromLabRows(Ask(&ILab::GetLabOrder, id));
    if (stored.IsEmpty())
        return CloseFrame(), false;
    Module().CheckPatient(stored);
    OfferPrivate(*this, stored.Bool("Private"));
    order = LabOrder::Read(stored);
    return true;
}

std::vector<TSampleResultRec> LabEdit::SamplesToAnswer(const LabOrder &order, DateTime day) const
{
    std::vector<TSampleResultRec> samples = SamplesOfOrder(order, day);
    for (TSampleResultRec &sample : samples)
        for (TAnaResultRec &one : sample.analyses)
            if (const TAnaCataRec *const offered = catalog.Find(one.analysis))
                one.unit = offered->unit;
    return samples;
}

bool LabEdit::LoadLabs(const LabRecord *record, const Complaints &complaints)
{
    LabAddress own = record ? record->lab.value_or(LabAddress()) : LabAddress();
    if (chosen_ >= 0) {                                 // it has just been stored, and stays with its laboratory
        for (int i = int(labs_.size()); i-- > 0;)
            if (labs_[i].lab.addressID != own.addressID && i != chosen_) {
                labs_.removeAt(i);
                cmbLab->removeItem(i);
                chosen_ -= i < chosen_;
            }
        return true;
    }

    TZVFrameData &session = *FrameData();
    const bool unitSends = !session.GetUnit(session.unitID).eid.isEmpty();
    const auto add = [this](const QString &text, const TLabAndCatalog &item) {
        labs_ << item;
        cmbLab->addItem(text);
    };
    Recordset labs = Ask(&ILab::GetLabs, session.unitID);
    for (; !labs.Eof(); labs.Next()) {
        const auto lab = FromRow<LabAddress>(labs);
        if (record && lab.addressID != own.addressID)
            continue;
        if (record)
            own = lab;
        const bool sends = unitSends && labs.Bool("SendEnabled");
        Recordset catalogs = Ask(&ILab::GetLabCatalogs, lab.addressID);
        if (catalogs.IsEmpty() && !labs.IsNull("EID") && Ask(&ILab::CheckLabEID, labs.Text("EID")))
            add(labs.Text("ShownName"), {lab, commonLabCatalog, sends});
        for (; !catalogs.Eof(); catalogs.Next())
            add(labs.Text("ShownName") + " - " + catalogs.Text("Name"), {lab, catalogs.Int("CatID"), sends});
    }
    if (labs_.isEmpty()) {
        MessageDlgDefault(labs.IsEmpty() && IsNew() ? complaints.noLabs : complaints.noCatalog, complaints.type, mbOK);
        if (!record)
            return CloseFrame(), false;
        add(own.name, {own});
        cmbLab->setEnabled(false);
    }

    const auto settings = TZVLabSettings::Load();
    const auto last = std::ranges::find_if(labs_, [&](const TLabAndCatalog &item) {
        return !record && item.lab.addressID == settings.defaLabAddrId && item.catId == settings.defaLabCatId;
    });
    chosen_ = last == labs_.end() ? 0 : int(last - labs_.begin());
    cmbLab->setCurrentIndex(chosen_);
    if (HasCatalog())
        catalog = LabCatalog(ChosenLab().catId, use_);
    ShowCatalog();
    return true;
}

void LabEdit::cmbLabPropertiesChange()
{
    const int index = cmbLab->currentIndex();
    // After a No, and after an error, the box must not name another laboratory than the one that gets the record.
    const auto showChosen = qScopeGuard([this] { cmbLab->setCurrentIndex(chosen_); });
    CommitOpenCells(this);
    const TLabAndCatalog item = labs_.value(index);
    const bool drops = item.lab.addressID != ChosenLab().lab.addressID && HasAnalyses();
    if (drops && MessageDlgCaption(tr("Change analysis-registers"), tr("All analyses will be deleted. Continue?"), mtConfirmation,
                                   mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const Busy busy(this);
    catalog = LabCatalog(item.catId, use_);
    chosen_ = index;
    ShowCatalog();
    if (drops)
        DropAnalyses();
    auto settings = TZVLabSettings::Load();
    settings.defaLabAddrId = item.lab.addressID;
    settings.defaLabCatId = item.catId;
    settings.Save();
}

RecordRows LabEdit::Edited()
{
    RecordRows copy(rows.Clone(), rows.children);
    copy.First();
    if (IsNew())
        copy.children[lcAddress] = Rewritten(rows.children[lcAddress], std::vector{ChosenLab().lab});
    Write(copy);
    if (copy.IsEditing())
        copy.Post();
    return copy;
}

bool LabEdit::Save()
{
    TypedField::Require(this);
    CommitOpenCells(this);
    return Check() && RecordEditBase::Save();
}

#include "moc_lab_edit.cpp"
