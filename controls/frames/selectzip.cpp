#include "controls/frames/selectzip.h"
#include "controls/layout.h"
#include "core/facade/editpatient.h"
#include "core/session/framedata.h"
#include "framework/storedposform.h"

namespace {
class TfrmSelectZip : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TfrmSelectZip)

public:
    explicit TfrmSelectZip(Recordset &places) : TZVStoredPosForm(QApplication::activeWindow(), "frmSelectZip")
    {
        setWindowTitle(tr("Select Zip"));
        helpContext = HelpContext(35);
        auto *const list = new QListWidget;
        list->setObjectName("lstZip");
        QPushButton *const btnOK = ui::button("btnOK", tr("OK")), *const btnCancel = ui::button("btnCancel", tr("Cancel")), *const btnHelp = ui::button("btnHelp", tr("Help"));
        setLayout(ui::column(list, ui::buttons(btnOK, btnCancel, btnHelp)));
        btnOK->setDefault(true);
        for (places.First(); !places.Eof(); places.Next())
            list->addItem(QStringList{places.Text("ZipCode"), places.Text("City"), places.Text("District"), places.Text("State")}.join(' '));
        on(list, &QListWidget::currentRowChanged, this, [=, &places](int row) {
            btnOK->setEnabled(row >= 0);
            places.MoveTo(row + 1);
        });
        on(list, &QListWidget::itemDoubleClicked, btnOK, [btnOK] { btnOK->click(); });
        on(btnOK, &QPushButton::clicked, this, [this] { accept(); });
        on(btnCancel, &QPushButton::clicked, this, [this] { reject(); });
        on(btnHelp, &QPushButton::clicked, this, [this] { ShowHelp(); });
        list->setCurrentRow(0);
        list->setFocus();
    }
};
}

bool TZVSelectZip::Lookup()
{
    Recordset places = CoEditPatient::CreateRemote(FrameData()->host)->GetCityByZipCode(FrameData()->ticket, ZipCode);
    const bool found = places.RecordCount() == 1 || (places.RecordCount() > 1 && TfrmSelectZip(places).ShowModal() == mrOk);
    for (const auto &[field, text] : {std::pair("City", &City), {"District", &District}, {"State", &State}, {"CityCode", &CityCode},
                                      {"DistrictCode", &DistrictCode}, {"StateCode", &StateCode}})
        *text = found ? places.Text(field) : QString();
    return found;
}
