#include "modules/child_health/childcare/addresschoice.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/child_health/childcare/centres.h"

AddressChoice::AddressChoice(Kind kind, QObject *owner)
    : QObject(owner), List(ui::MakeField<QComboBox>(kind == Centre ? "cboChildCareCenter" : "cboSchool", {}, ui::Wide::LongChoice)), kind_(kind),
      add_(ui::button(kind == Centre ? "ButtonNew" : "Button1", tr("&New..."))), remove_(ui::button(kind == Centre ? "ButtonRemove" : "Button2", tr("&Remove..."))),
      lblAddress(ui::MakeField<QLabel>("lblAddress")), lblZipCode(ui::MakeField<QLabel>("lblZipCode"))
{
    on(List, &QComboBox::currentIndexChanged, this, [this] {
        ShowChosen();
        emit Changed();
    });
    on(add_, &QPushButton::clicked, this, [this] { Add(); });
    on(remove_, &QPushButton::clicked, this, [this] { Remove(); });
}

ui::Item AddressChoice::Line(const QString &caption) const
{
    return ui::line(caption, List, add_, remove_);
}

ui::Item AddressChoice::Address() const
{
    auto *const both = new QWidget;
    both->setLayout(ui::areas(lblAddress, lblZipCode));
    both->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return ui::line(" ", both);
}

void AddressChoice::Show(AddressID stored, const QString &name)
{
    kept_ = stored;
    keptName_ = name;
    Fill(stored);
}

void AddressChoice::Fill(AddressID chosen)
{
    addresses_ = kind_ == Centre ? CentresOfSession() : Ask(kind_ == School ? &IChildCare::GetAllSchools : &IChildCare::GetAllChildCarePlaces);
    const QSignalBlocker quiet(List);
    List->clear();
    if (kind_ == School)
        List->addItem(QString(), 0);
    for (addresses_.First(); !addresses_.Eof(); addresses_.Next())
        if (addresses_.Bool(kind_ == School ? "SchoolActive" : "Active") || addresses_.Get<AddressID>("AddressID") == kept_)
            List->addItem(addresses_.Text("Name"), addresses_.Int("AddressID"));
    if (kept_ && List->findData(kept_.value) < 0) {
        List->addItem(keptName_, kept_.value);
        if (kind_ == Centre)
            addresses_ = Ask(&IChildCare::GetAllCentres);       // it is another unit's
    }
    List->setCurrentIndex(List->findData(chosen.value));
    ShowChosen();
}

void AddressChoice::ShowChosen()
{
    const bool isKnown = Chosen() && addresses_.Locate("AddressID", Chosen());
    lblAddress->setText(isKnown ? addresses_.Text("Address1") : QString());
    lblZipCode->setText(isKnown ? addresses_.Text("ZipCode") + ' ' + addresses_.Text("City") : QString());
    SetEnabled(!List->testAttribute(Qt::WA_ForceDisabled));
}

void AddressChoice::SetEnabled(bool on)
{
    const bool mayChange = on && FrameData()->adminLevel > 0;
    List->setEnabled(on);
    add_->setEnabled(mayChange);
    remove_->setEnabled(mayChange && (kind_ != School || Chosen()));
}

void AddressChoice::SetActive(AddressID address, bool active) const
{
    Ask(kind_ == Centre ? &IChildCare::SetCentreActive : kind_ == School ? &IChildCare::SetSchoolActive : &IChildCare::SetChildCarePlaceActive, address, active);
}

void AddressChoice::Add()
{
    TZVAddressFormList addresses(List);
    if (addresses.ShowModal() != mrOk)
        return;
    SetActive(addresses.ChosenAddressID, true);
    Fill(addresses.ChosenAddressID);
    emit Changed();
}

void AddressChoice::Remove()
{
    const AddressID closed = Chosen();
    const QString question = kind_ == Centre   ? tr("Do you want to inactivate the selected child care centre?")
                             : kind_ == School ? tr("Do you want to inactivate the selected school?")
                                               : tr("Do you want to inactivate the selected child care?");
    if (!closed || MessageDlgDefault(question, mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    SetActive(closed, false);
    if (kind_ == School)
        Show(closed, List->currentText());
    else
        Fill(kind_ == Place ? closed : AddressID());
    if (Chosen() != closed)
        emit Changed();
}

#include "moc_addresschoice.cpp"
