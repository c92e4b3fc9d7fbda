#pragma once
#include "frames/listof.h"
#include "framework/ofmodule.h"
#include "modules/national_billing/bills/economydk_data.h"

// An overview of one agreement's rows. It loads again when its own part or the default agreement has changed, in whichever container.
// The frame places the controls:
//     ShowSlidePanel(ui::column(ui::group(tr("Selection"), AgreementLine(), SpecialityLine(), btnUpdate), ui::stretch()));
template<class R> class DkAgreementList : public OfModule<TZVEconomyDkData, ListOf<R>> {
    using Base = OfModule<TZVEconomyDkData, ListOf<R>>;

public:
    void InitFrame() override
    {
        FillAgreements();
        Propose(cbxAgreement);
        Base::InitFrame();
    }
    void PrivateUpdate(int value) override
    {
        Base::PrivateUpdate(value);
        if (value == dpAgreements)
            FillAgreements();
        if (value == dpAgreements || value == dpOutbox || value == part_)
            this->ReloadSoon();
    }

protected:
    // The name is the parameter "Module" of its commands.
    template<class Key>
    DkAgreementList(QWidget *parent, const QString &caption, const QList<Column<R>> &columns, Key key, const QString &name, DkPart part)
        : Base(parent, caption, columns, key, RowCommand{nullptr, "Module|" + name}, "btnCancel"), part_(part)
    {
        this->SetCanPrint(true);
        this->SetMessageFlags(hfAnyParty | hfOwnPosts);
        edtSpeciality->setReadOnly(true);
        this->TreeList->SubTreeList->WhyEmpty = [this] {
            return AgreementID() ? QString() : TZVEconomyDkData::tr("Choose an agreement at the right, in \"Selection\".");
        };
        on(cbxAgreement, &QComboBox::currentIndexChanged, this, [this] {
            AgreementChanged();
            this->Refresh();
        });
        on(btnUpdate, &QPushButton::clicked, this, [this] { RefreshAndFocus(); });
    }

    QComboBox *const cbxAgreement = ui::MakeField<QComboBox>("cbxAgreement", {}, ui::Wide::Choice);
    QLineEdit *const edtSpeciality = ui::MakeField<QLineEdit>("edtSpeciality", {}, ui::Wide::Choice);
    QPushButton *const btnUpdate = ui::button("btnUpdate", TZVEconomyDkData::tr("Update"));
    DkAgreements agreements;            // all of the unit, read before each Load

    ui::Item AgreementLine() const { return ui::line(TZVEconomyDkData::tr("Agreement"), cbxAgreement); }
    ui::Item SpecialityLine() const { return ui::line(TZVEconomyDkData::tr("Speciality"), edtSpeciality); }
    int AgreementID() const { return GetAgreementRow(cbxAgreement).value_or(DkAgreement()).id; }       // 0: none is chosen
    QString AgreementName(int id) const { return agreements.value(id).DisplayName(); }

    virtual void FillAgreements()
    {
        FillAgreementCombo(cbxAgreement);
        SelectDefaultAgreement(cbxAgreement);
        AgreementChanged();
    }
    virtual void AgreementChanged()
    {
        const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
        edtSpeciality->setText(agreement ? agreement->Speciality() : QString());
    }
    void Fill() override
    {
        const WaitCursor wait;
        agreements = TEconomyDk::GetAgreements();
        Base::Fill();
    }
    void RefreshAndFocus()
    {
        this->Refresh();
        this->TreeList->setFocus();
    }

private:
    const DkPart part_;
};
