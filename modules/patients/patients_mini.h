#pragma once
#include "frames/minis.h"
#include "framework/ofmodule.h"

class TZVPatientattributes2Data;

// The small views of a patient's own data. Which one it is stands in the mini's option; each shows a change as soon as it is saved.
QWidget *MakePatientMini(QWidget *parent, const QString &option);

// Address and telephone numbers, the family doctor, or the codes.
class TfrmPatientAttributes2Mini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmPatientAttributes2Mini(QWidget *parent, const QString &option);
    void Activate() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    QList<MiniGroup> Load(int limit) override;

private:
    QList<QStringList> AddressAndPhones() const;
    QList<QStringList> FamilyDoctor() const;
    QList<QStringList> Codes() const;
    const int update_;                                  // the kind of change that concerns it
};

class TfrmPatientAttributes2MiniComment : public TextMini {
    Q_OBJECT

public:
    explicit TfrmPatientAttributes2MiniComment(QWidget *parent);
    void Activate() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    QList<MiniText> Load() override;
};

class TfrmPatientAttributes2MiniPictures : public MiniBase {
    Q_OBJECT

public:
    explicit TfrmPatientAttributes2MiniPictures(QWidget *parent);
    void Activate() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void Show() override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void Fit();
    QLabel *const image_;
    QPixmap photo_;
};

// Who lives, and how to reach him; the name of a relative who is a patient leads to his casebook.
class TfrmPatientAttributes2MiniRelatives : public OfModule<TZVPatientattributes2Data, MiniBase> {
    Q_OBJECT

public:
    explicit TfrmPatientAttributes2MiniRelatives(QWidget *parent);
    void Activate() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void Show() override;

private:
    class TRichView *const RichView1;
};
