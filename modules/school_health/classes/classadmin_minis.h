#pragma once
#include "frames/minis.h"

// Classes are changed in "My work", so all three listen to every party.
class SchoolMini : public GridMini {
protected:
    SchoolMini(QWidget *parent, const QString &caption);
};

// Every school attendance of the patient, today's marked.
class TfrmClassAdminMiniAtt : public SchoolMini {
    Q_OBJECT

public:
    explicit TfrmClassAdminMiniAtt(QWidget *parent) : SchoolMini(parent, tr("School attendance")) {}

private:
    QList<MiniGroup> Load(int limit) override;
};

// Today's class with its contact persons, and the patient's mentors in that period.
class TfrmClassAdminMiniCurrAtt : public SchoolMini {
    Q_OBJECT

public:
    explicit TfrmClassAdminMiniCurrAtt(QWidget *parent) : SchoolMini(parent, tr("Current school attendance")) {}

private:
    QList<MiniGroup> Load(int limit) override;
};

// The time that this year's activities have taken, and the user's own share of it.
class TfrmClassAdminMiniActivity : public SchoolMini {
    Q_OBJECT

public:
    explicit TfrmClassAdminMiniActivity(QWidget *parent) : SchoolMini(parent, tr("Number of school notes per current schoolyear\\school\\heading")) {}

private:
    QList<MiniGroup> Load(int limit) override;
};
