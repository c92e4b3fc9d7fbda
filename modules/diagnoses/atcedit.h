#pragma once
#include "core/session/framedata.h"
#include "frames/atcpicker.h"
#include "modules/record/recordedit.h"

// The editor of what the patient does not tolerate: a text, a code of the drug classification, or both.
template<class DataClass> class AtcEdit : public RecordEdit<DataClass> {
protected:
    AtcEdit(QWidget *parent, const QString &newCaption, const QString &editCaption) : RecordEdit<DataClass>(parent, newCaption, editCaption)
    {
        on(btnNewATC, &QPushButton::clicked, this, [this] {
            TfrmATC dialog(this);
            dialog.SetServerName(FrameData()->host);
            dialog.SetSession(FrameData()->ticket);
            if (dialog.ShowModal() == mrOk)
                SetATC(dialog.GetATCCode(), dialog.GetATCCodeDesc());
        });
        on(btnRemoveATC, &QPushButton::clicked, this, [this] { SetATC({}, {}); });
    }

    QPushButton *const btnNewATC = ui::button("btnNewATC", RecordEditBase::tr("&ATC code..."));
    QPushButton *const btnRemoveATC = ui::button("btnRemoveATC", RecordEditBase::tr("&Delete ATC"));

    void SetATC(const QString &code, const QString &description)
    {
        this->record.atcCode = code;
        this->record.atcCodeDesc = description;
        this->Store();
        this->ShowRecord();
    }
    bool MayBeSaved() override
    {
        return !(this->record.text + this->record.atcCode).trimmed().isEmpty()
            || this->Refuse(&DataClass::Record::text, RecordEditBase::tr("Text or ATCCode required fields"));
    }
};
