#include "frames/addresses/selectzip.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "controls/secondclick.h"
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
        auto *const list = new PickList;
        list->setObjectName("lstZip");
        setLayout(ui::column(list, ButtonRow()));
        for (places.First(); !places.Eof(); places.Next())
            list->addItem(QStringList{places.Text("ZipCode"), places.Text("City"), places.Text("District"), places.Text("State")}.join(' '));
        on(list, &QListWidget::currentRowChanged, this, [=, this, &places](int row) {
            OKButton()->setEnabled(row >= 0);
            places.MoveTo(row + 1);
        });
        on(list, &QListWidget::itemDoubleClicked, OKButton(), &QPushButton::click);
        list->setCurrentRow(0);
        list->setFocus();
    }

private:
    const SecondClickGuard::Unasked unasked_;       // the dialog opens unasked: a user who goes on in the next field must not choose a place by Enter
};

class ZipCodeWatch : public QObject {
public:
    ZipCodeWatch(QLineEdit *field, std::function<int()> row, std::function<void(int)> lookUp)
        : QObject(field), field_(field), row_(std::move(row)), lookUp_(std::move(lookUp))
    {
        field->installEventFilter(this);
    }

    void Finish()
    {
        if (field_->text() == before_)
            return;
        before_ = field_->text();
        lookUp_(row_());
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        if (event->type() == QEvent::FocusIn)
            before_ = field_->text();
        else if (event->type() == QEvent::FocusOut && field_->text() != before_)
            LookUp();
        else if (key == Qt::Key_Return || key == Qt::Key_Enter)
            return LookUp(), true;              // and does not press the default button of a dialog
        return false;
    }

private:
    // Not while the focus moves: the user may have to choose the place in a dialog.
    void LookUp()
    {
        before_ = field_->text();
        QMetaObject::invokeMethod(field_, [this, row = row_()] { guarded(field_, [&] { lookUp_(row); }); }, Qt::QueuedConnection);
    }
    QLineEdit *const field_;
    const std::function<int()> row_;
    const std::function<void(int)> lookUp_;
    QString before_;
};
}

void FinishZipCode(QWidget *form)
{
    const QWidget *const field = form->focusWidget();
    for (QObject *const child : field ? field->children() : QObjectList())
        if (auto *const zipCode = dynamic_cast<ZipCodeWatch *>(child))
            zipCode->Finish();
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

void OnZipCode(QLineEdit *field, std::function<int()> row, std::function<void(int row)> lookUp)
{
    new ZipCodeWatch(field, std::move(row), std::move(lookUp));
}

void OnZipCode(QLineEdit *field, std::function<void()> lookUp)
{
    OnZipCode(field, [] { return 0; }, [lookUp](int) { lookUp(); });
}
