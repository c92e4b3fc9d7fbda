#include "modules/patients/propertypage.h"
#include "modules/patients/patients_data.h"

TZVEditPropertyFrame::TZVEditPropertyFrame(QWidget *parent, const QString &caption, int help) : OfModule(parent)
{
    setWindowTitle(caption);
    helpContext = help;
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

void TZVEditPropertyFrame::Stored()
{
    modified_ = loaded_ = false;
    Announce();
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

#include "moc_propertypage.cpp"
