#include "modules/patients/propertypage.h"
#include "modules/patients/patients_data.h"

TZVEditPropertyFrame::TZVEditPropertyFrame(QWidget *parent, const QString &caption, int help) : TZVModuleFrame(parent)
{
    setWindowTitle(caption);
    helpContext = help;
}

TZVPatientattributes2Data &TZVEditPropertyFrame::Module() const
{
    return *static_cast<TZVPatientattributes2Data *>(GetDataModule());
}

void TZVEditPropertyFrame::Activate()
{
    if (!loaded_)
        Reload();
}

void TZVEditPropertyFrame::Reload()
{
    const Busy busy(this);
    Load();
    loaded_ = true;
    if (std::exchange(modified_, false))
        emit OnChange();
}

void TZVEditPropertyFrame::LoadData()
{
    if (!patientData)
        return;
    Reload();
    TakePatientData(patientData.Patient());
}

void TZVEditPropertyFrame::Save()
{
    if (!modified_)
        return;
    Store();
    // What is stored must not be stored once more, also when it cannot be read again now: then the page waits for its next chance.
    modified_ = loaded_ = false;
    Activate();
    emit OnChange();
}

bool TZVEditPropertyFrame::Changed()
{
    if (!IsIdle())
        return false;
    if (!loaded_) {
        Activate();
        return false;
    }
    modified_ = true;
    emit OnChange();
    return true;
}

void FillTerms(QComboBox *choice, Recordset terms, TermID stored)
{
    choice->clear();
    choice->addItem(QString(), 0);
    for (terms.First(); !terms.Eof(); terms.Next())
        if (terms.Bool("Active") || terms.Get<TermID>("TermID") == stored)
            choice->addItem(terms.Text("TermName"), terms.Int("TermID"));
}

void ClearZeros(Recordset &row, const QList<const char *> &fields)
{
    for (const char *const field : fields)
        if (!row.IsNull(field) && row.Int(field) <= 0)
            row.Clear(field);
}

namespace {
class ZipCodeWatch : public QObject {
public:
    ZipCodeWatch(QLineEdit *field, std::function<void()> lookUp) : QObject(field), field_(field), lookUp_(std::move(lookUp)) { field->installEventFilter(this); }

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
        QMetaObject::invokeMethod(field_, [this] { guarded(field_, lookUp_); }, Qt::QueuedConnection);
    }
    QLineEdit *const field_;
    const std::function<void()> lookUp_;
    QString before_;
};
}

void OnZipCode(QLineEdit *field, std::function<void()> lookUp)
{
    new ZipCodeWatch(field, std::move(lookUp));
}

#include "moc_propertypage.cpp"
