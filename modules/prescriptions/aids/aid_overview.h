#pragma once
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/linesoverview.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"

struct AidListRow : TZVArticle {
    QString regType;
    bool sil = false, isFirst = true;

    static constexpr auto Fields()
    {
        using R = AidListRow;
        return std::tuple_cat(TZVArticle::Fields(), std::tuple{Field{"RegType", &R::regType}, Field{"SIL", &R::sil}, Field{"AidProvRegID", &R::registerID}});
    }
};

class TfrmAidOverView : public LinesOverview<TZVAidData, AidListRow> {
    Q_OBJECT

public:
    explicit TfrmAidOverView(QWidget *parent);

    void InitFrame() override;
    void Print() override;

private:
    void ShowRows(const RecordRows &articles) override;
    void UpdateButtons() override;
    void Edit() override;
    void Copy();

    QHash<int, QString> registers_;
};

class TfrmAidView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmAidView(QWidget *parent);

    void InitFrame() override;
    void Print() override {}

private:
    QString EditParameter() const override { return Module().GetRow(dataRowID).Text("RegType"); }
};

class TfrmAidMini : public RecordMini<TZVAidData> {
    Q_OBJECT

public:
    explicit TfrmAidMini(QWidget *parent) : RecordMini(parent, tr("Aid/Provisions (SV)")) {}

    QString GetCaption() const override { return RegType() == "A" ? tr("aid") : RegType() == "P" ? tr("provisions") : QString(); }
    void NewDataRow() override { OpenFrame(mcNew, vsNew, DataRowID(-1), RegType()); }

private:
    QString RegType() const { return MiniOption() == "1" ? "A" : MiniOption() == "2" ? "P" : ""; }
    QList<MiniGroup> Load(int limit) override;
};

class TZVAidSettingsFrame : public RecordSettings<TZVAidSettings> {
    Q_OBJECT

public:
    explicit TZVAidSettingsFrame(QWidget *parent);
};
