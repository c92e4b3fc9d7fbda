#include "controls/layout.h"
#include "framework/storedposform.h"
#include "modules/drawing_dictation/drawing/drawpictures.h"

using namespace ui;

namespace {
// The fields of one kind of object above its comment.
class TfDrawProperties : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TfDrawProperties)

public:
    TfDrawProperties(QWidget *owner, const QString &kind, int help) : TZVStoredPosForm(owner, "fDrawProperties")
    {
        setWindowTitle(tr("Properties of %1").arg(kind));
        helpContext = HelpContext(help);
        useStoredSize = false;
    }

    // True after OK; the comment has then been taken.
    bool Execute(QFormLayout *fields, TDrawGraphicEx &graphic, bool readOnly)
    {
        auto *const memo = MakeField<QPlainTextEdit>("cxMemoComment");
        SetFieldValue(memo, graphic.comment);
        AddRow(fields, line(tr("Comment:"), memo));
        auto *const frame = new QWidget;
        frame->setLayout(fields);
        fields->setContentsMargins(0, 0, 0, 0);
        frame->setEnabled(!readOnly);
        setLayout(column(frame, ButtonRow()));
        if (ShowModal() != mrOk || readOnly)
            return false;
        graphic.comment = FieldText(memo);
        return true;
    }
    template<class Values> bool Execute(QFormLayout *fields, Bind<Values> &bind, Values &values, TDrawGraphicEx &graphic, bool readOnly)
    {
        bind.Show(values);
        if (!Execute(fields, graphic, readOnly))
            return false;
        bind.Read(values);
        return true;
    }
};

// A rating on the scale from 0 to 10, which need not be given.
struct PainRating {
    PainRating(const char *boxName, const QString &caption, const char *barName, const char *labelName, int rating)
        : box(MakeField<QCheckBox>(boxName, caption))
    {
        bar->setObjectName(barName);
        bar->setRange(0, 10);
        bar->setPageStep(1);
        bar->setValue(rating);
        label->setObjectName(labelName);
        label->setNum(bar->value());
        label->setMinimumWidth(label->fontMetrics().horizontalAdvance("100"));
        QSizePolicy policy = label->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        label->setSizePolicy(policy);
        box->setChecked(rating >= 0);
        bar->setEnabled(rating >= 0);
        if (rating < 0)
            label->hide();
        on(box, &QCheckBox::toggled, bar, &QWidget::setEnabled);
        on(box, &QCheckBox::toggled, label, &QWidget::setVisible);
        on(bar, &QSlider::valueChanged, label, [label = label](int value) { label->setNum(value); });
    }
    int Value() const { return box->isChecked() ? bar->value() : -1; }

    QCheckBox *const box;
    QSlider *const bar = new QSlider(Qt::Horizontal);
    QLabel *const label = new QLabel;
};
}

bool TDrawArea::ShowProperties(QWidget *owner, bool readOnly)
{
    TfDrawProperties dialog(owner, DrawTypes::KindName(dtFreeArea), 17009);
    const PainRating least("cxCheckPainMin", TfDrawProperties::tr("Pain min"), "cxTrackBar1", "cxLabelPainMinValue", painMin);
    const PainRating most("cxCheckPainMax", TfDrawProperties::tr("Pain max"), "cxTrackBar2", "cxLabelPainMaxValue", painMax);
    QComboBox *const kind = NamesCombo("cxComboPainType", DrawTypes::PainKindNames());
    SelectValue(kind, painKind);
    if (!dialog.Execute(form(row(least.box, least.bar, least.label), row(most.box, most.bar, most.label),
                             line(TfDrawProperties::tr("Pain type:"), kind)), *this, readOnly))
        return false;
    painMin = least.Value();
    painMax = most.Value();
    painKind = kind->currentData().toInt();
    return true;
}

bool TDrawSymbol::ShowProperties(QWidget *owner, bool readOnly)
{
    TfDrawProperties dialog(owner, DrawTypes::KindName(dtSymbol), 17011);
    auto *const edit = MakeField<QLineEdit>("cxTextSymbolValue");
    edit->setText(value);
    if (!dialog.Execute(form(line(TfDrawProperties::tr("Value:"), edit)), *this, readOnly))
        return false;
    value = edit->text();
    return true;
}

bool TDrawUltra::ShowProperties(QWidget *owner, bool readOnly)
{
    using V = UltraValues;
    TfDrawProperties dialog(owner, DrawTypes::KindName(dtUltra), 17013);
    Bind<V> bind;
    return dialog.Execute<V>(form(bind(NamesCombo("cxComboFrequency", DrawTypes::UltraFrequencyNames()), TfDrawProperties::tr("Frequency:"), &V::frequency),
                                  bind(NamesCombo("cxComboPulse", DrawTypes::UltraPulseTypeNames()), TfDrawProperties::tr("Pulsetype:"), &V::pulse),
                                  bind(RangeSpin("cxSpinEditMinutes", 120, 5), TfDrawProperties::tr("Minutes:"), &V::minutes)), bind, *this, *this, readOnly);
}

bool TDrawTens::ShowProperties(QWidget *owner, bool readOnly)
{
    using V = TensValues;
    TfDrawProperties dialog(owner, DrawTypes::KindName(dtTens), 17012);
    Bind<V> bind;
    return dialog.Execute<V>(form(row(bind(RangeSpin("cxSpinFrequency", 150), TfDrawProperties::tr("Frequency:"), &V::frequency),
                                      new QLabel(TfDrawProperties::tr("(0-150 Hz)"))),
                                  row(bind(RangeSpin("cxSpinPulse", 300), TfDrawProperties::tr("Pulse:"), &V::pulse),
                                      new QLabel(TfDrawProperties::tr("(0-300 µs)"))),
                                  row(bind(RangeSpin("cxSpinIntensity", 80), TfDrawProperties::tr("Intensity:"), &V::intensity),
                                      new QLabel(TfDrawProperties::tr("(0-80 mA)"))),
                                  bind(NamesCombo("cxComboMode", DrawTypes::TensModeNames()), TfDrawProperties::tr("Mode:"), &V::mode),
                                  bind(RangeSpin("cxSpinMinutes", 120, 5), TfDrawProperties::tr("Minutes:"), &V::minutes)), bind, *this, *this, readOnly);
}

bool TDrawNeedle::ShowProperties(QWidget *owner, bool readOnly)
{
    using V = NeedleValues;
    const QString needle = DrawTypes::KindName(dtNeedle);
    TfDrawProperties dialog(owner, point ? needle + ' ' + Label() : Label() + ' ' + needle, 17010);
    Bind<V> bind;
    QComboBox *const kind = NamesCombo("ComboStimuli", DrawTypes::AcuStimuliNames());
    QFormLayout *const fields = form(bind(CunSpin("SpinCun"), TfDrawProperties::tr("Depth (cun):"), &V::cun),
                                     bind(NamesCombo("ComboPlacement", DrawTypes::SideNames()), TfDrawProperties::tr("Placement:"), &V::placement),
                                     bind(RangeSpin("SpinMinutes", 120), TfDrawProperties::tr("Minutes:"), &V::minutes),
                                     bind(kind, TfDrawProperties::tr("Stimuli:"), &V::stimuli),
                                     bind(RangeSpin("SpinManualCount", 20), TfDrawProperties::tr("Count:"), &V::manualCount),
                                     bind(RangeSpin("SpinHertzLow", 120), TfDrawProperties::tr("Hertz (low)"), &V::hertzLow),
                                     bind(RangeSpin("SpinHertzHigh", 120), TfDrawProperties::tr("Hertz (high):"), &V::hertzHigh),
                                     bind("CheckHertzCombine", TfDrawProperties::tr("Combine"), &V::combineHertz),
                                     bind(RangeSpin("SpinMilliAmpere", 120), TfDrawProperties::tr("mA:"), &V::milliAmpere));
    const auto showFields = [=] {
        constexpr int manualRow = 4, lastElectricRow = 8;
        for (int row = manualRow; row <= lastElectricRow; ++row)
            fields->setRowVisible(row, kind->currentIndex() == (row == manualRow ? nsManual : nsElectric));
    };
    on(kind, &QComboBox::currentIndexChanged, &dialog, showFields, Qt::QueuedConnection);       // the fields have their window by then
    QTimer::singleShot(0, &dialog, showFields);
    return dialog.Execute<V>(fields, bind, *this, *this, readOnly);
}
