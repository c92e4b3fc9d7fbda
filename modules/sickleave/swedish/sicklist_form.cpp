#include "modules/sickleave/swedish/sicklist_form.h"
#include "controls/style.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"

namespace {
enum Mandatory {
    maDiagnosis, maCode, maAnamnesis, maStatus, maSources, maLimitation, maRehab, maWorkStatus, maLevels, maWorkCapacity, maPrognosis,
    maTravelAndContact, maOther,
};
constexpr int anyLines = 0;

// The wording of an item is too long for the title of a group, which does not wrap.
QWidget *Heading(const QString &text)
{
    QWidget *const heading = ui::Item(text).widget;
    heading->setFont(TextFont(TextStyle::Bold));
    heading->setContentsMargins(0, 10, 0, 0);
    return heading;
}

int Length(const QPlainTextEdit *memo)
{
    return int(ui::FieldText(memo).size());
}
}

CertificateForm::CertificateForm()
{
    setObjectName("PageControl1");
    setDocumentMode(true);
    const QScopedValueRollback busy(busy_, true);
    addTab(MakeFirstPage(), tr("Sida 1"));
    addTab(MakeSecondPage(), tr("Sida 2"));
    addTab(ui::page(memComment = MakeMemo("memComment", tr("Kommentar"), anyLines, 1000)), tr("Kommentar"));
    Show({}, {});
}

QWidget *CertificateForm::MakeFirstPage()
{
    using namespace ui;
    imageFK->setObjectName("imageFK");
    QWidget *const number = Heading(tr("1. "));
    number->setContentsMargins({});
    return page(
        row(imageFK, title(tr("MEDICINSKT UNDERLAG"))),
        tr("- för bedömning av rätt till sjukpenning och eventuellt behov av rehabilitering"),
        areas(row(number, chkSmL = MakeBox("chkSmL", tr("Avstängning enligt SmL på grund av smitta (fortsätt till punkt 8)")))),
        Heading(tr("2. Diagnos/diagnoser för sjukdom/symtom som orsakar nedsatt arbetsförmåga")),
        memDiagnos = MakeMemo("memDiagnos", tr("Diagnos"), 3, 180),
        above(tr("Diagnoskod enligt ICD 10 (Huvuddiagnos)"), edDiagnos = MakeEdit("edDiagnos", tr("Diagnoskod"), 10, Wide::Code)),
        Heading(tr("3. Anamnes för aktuell sjukdom")),
        memAnamnes = MakeMemo("memAnamnes", tr("Anamnes"), 3, 235),
        Heading(tr("4. Status och objektiva undersökningsfynd på organnivå (funktionsnedsättning)")),
        memStatus = MakeMemo("memStatus", tr("Status"), 6, 290),
        tr("Jag baserar uppgifterna på"),
        MakeSource(0, tr("Personlig kontakt")), MakeSource(1, tr("Telefonkontakt")), MakeSource(2, tr("Journaluppgifter")),
        MakeSource(3, tr("Annat se p. 13")),
        Heading(tr("5. Hur begränsar sjukdomen patientens förmåga/aktivitet på individnivå? (aktivitetsbegränsning)")),
        memBegransning = MakeMemo("memBegransning", tr("Begränsning"), 9, 668),
        Heading(tr("6. Föreskrift - behandling eller åtgärd som är nödvändig för att förmågan ska kunna återställas")),
        MakeMeasure(0, tr("Given ordination (ange vilken)"), 54), MakeMeasure(1, tr("Fortsatt poliklinisk kontakt")),
        MakeMeasure(2, tr("Undvika viss belastning (ange vilken)"), 48), MakeMeasure(3, tr("Besöka arbetsplatsen")),
        MakeMeasure(4, tr("Väntar på åtgärd inom sjukvården (ange vilken)"), 45), MakeMeasure(5, tr("Väntar på annan åtgärd (ange vilken)"), 48),
        MakeMeasure(6, tr("Övrigt (ange vad)"), 60));
}

QWidget *CertificateForm::MakeSecondPage()
{
    using namespace ui;
    const QString none = tr("Inget val"), yes = tr("Ja"), no = tr("Nej");
    QWidget *const all = page(
        Heading(tr("7. Är arbetslivsinriktad rehabilitering aktuell?")),
        row(rehab_->Add(0, "rbtnRehabDummy", none), rehab_->Add(1, "rbtnRehab1", yes), rehab_->Add(2, "rbtnRehab2", no),
            rehab_->Add(3, "rbtnRehab3", tr("Går inte att bedöma"))),
        chkRehabCompHC = MakeBox("chkRehabCompHC", tr("Patienten behöver få kontakt med företagshälsovård")),
        Heading(tr("8. Jag bedömer patientens arbetsförmåga i förhållande till")),
        work_->Add(wsNone, "rbtnMedbedDummy", none),
        work_->Add(wsWorking, "rbtnMedbedWorking", tr("nuvarande arbete - ange alltid arbetsuppgifter")),
        memWorkingWith = MakeMemo("memWorkingWith", tr("Arbetsuppgifter"), 2, 93),
        work_->Add(wsUnemployed, "rbtnMedbedNowork", tr("arbetslöshet -  att söka och kunna utföra arbete som är normalt förekommande på arbetsmarknaden")),
        work_->Add(wsParentalLeave, "rbtnMedbedChildcare", tr("föräldraledighet med föräldrapenning - att vårda sitt barn")),
        tr("Jag bedömer att patientens arbetsförmåga är"),
        MakeLevel(0, tr("nedsatt med 1/4")), MakeLevel(1, tr("nedsatt med hälften")), MakeLevel(2, tr("nedsatt med 3/4")),
        MakeLevel(3, tr("helt nedsatt")),
        Heading(tr("9. Jag bedömer att patientens  arbetsförmåga är nedsatt längre tid än den som de försäkringsmedcinska riktlinjerna anger")),
        memWorkCapacity = MakeMemo("memWorkCapacity", tr("Bedömning"), 9, 668),
        Heading(tr("10. Prognos - kommer patienten att få tillbaka sin arbetsförmåga i nuvarande arbete? (Gäller inte arbetslösa)")),
        row(prognosis_->Add(0, "rbtnPrognosDummy", none), prognosis_->Add(1, "rbtnPrognosYes", yes),
            prognosis_->Add(2, "rbtnPrognosMaybe", tr("Ja, delvis")), prognosis_->Add(3, "rbtnPrognosNo", no),
            prognosis_->Add(4, "rbtnPrognosNot", tr("Går inte att bedöma (motivera i punkt 13)"))),
        Heading(tr("11. Kan resor till och från arbetet med annat färdsätt än det patienten  ")
                + tr("normalt använder göra det möjligt för patienten att återgå i arbete?")),
        row(travel_->Add(0, "rbtnTravelDummy", none), travel_->Add(1, "rbtnTravelYes", yes), travel_->Add(2, "rbtnTravelNo", no)),
        Heading(tr("12. Jag vill ha kontakt med Försäkringskassan")),
        row(contact_->Add(0, "rbtnContactFKDummy", none), contact_->Add(1, "rbtnContactFKYes", yes), contact_->Add(2, "rbtnContactFKNo", no)),
        Heading(tr("13. Övriga upplysningar")),
        memOtherInfo = MakeMemo("memOtherInfo", tr("Övrigt"), 3, 230));
    work_->button(wsWorking)->installEventFilter(this);
    return all;
}

// Who has chosen "nuvarande arbete" goes on with what the work is. The arrow keys lead on to the other choices.
bool CertificateForm::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || object != work_->button(wsWorking) || !memWorkingWith->isEnabled())
        return QTabWidget::eventFilter(object, event);
    const QString text = static_cast<QKeyEvent *>(event)->text();
    if (text.isEmpty() || !text[0].isPrint() || text == " ")
        return false;
    memWorkingWith->setFocus();
    QCoreApplication::sendEvent(memWorkingWith, event);
    return true;
}

QPlainTextEdit *CertificateForm::MakeMemo(const char *name, const QString &hint, int lines, int characters)
{
    auto *const field = ui::MakeField<QPlainTextEdit>(name);
    field->setToolTip(hint);
    if (lines != anyLines)
        field->setFixedHeight(lines * field->fontMetrics().lineSpacing() + 14);
    Memo &memo = memos_.emplace_back(Memo{field, lines, characters});
    on(field, &QPlainTextEdit::textChanged, this, [this, &memo] { ChangedMemo(memo); });
    return field;
}

QLineEdit *CertificateForm::MakeEdit(const char *name, const QString &hint, int characters, ui::Wide width)
{
    auto *const edit = ui::MakeField<QLineEdit>(name, {}, width);
    edit->setWhatsThis(FullText(hint, characters));
    ui::SetFieldSize(edit, characters);
    on(edit, &QLineEdit::textChanged, this, &CertificateForm::ChangedData);
    return edit;
}

QCheckBox *CertificateForm::MakeBox(const char *name, const QString &caption)
{
    auto *const box = ui::MakeField<QCheckBox>(name, caption);
    on(box, &QCheckBox::toggled, this, &CertificateForm::ChangedData);
    return box;
}

TZVDropDownMonthCalendar *CertificateForm::MakeDate(const QString &name)
{
    auto *const field = ui::MakeField<TZVDropDownMonthCalendar>(qPrintable(name));
    field->SetAllowEmpty(true);
    on(field, &QLineEdit::textChanged, this, &CertificateForm::ChangedData);
    on(field, &TZVDropDownMonthCalendar::InitPopup, this, [this, field] {
        if (!field->IsDateEmpty())
            return;
        {
            const QScopedValueRollback busy(busy_, true);       // the rules wait for the day that is chosen
            field->SetDate(documentationDate().Day());
        }
        emit Changed();
    });
    return field;
}

ui::Item CertificateForm::MakeSource(int index, const QString &caption)
{
    auto &[box, date] = sources_[index];
    box = MakeBox(qPrintable("chkStatus" + QString::number(index + 1)), caption);
    date = MakeDate("ddCalStatus" + QString::number(index + 1));
    box->setMinimumWidth(int(ui::Wide::Choice));
    on(box, &QCheckBox::toggled, this, [this, date](bool ticked) {
        if (ticked && !busy_)
            date->setFocus();
    });
    return ui::row(box, date);
}

ui::Item CertificateForm::MakeMeasure(int index, const QString &caption, int characters)
{
    auto &[box, edit] = measures_[index];
    box = MakeBox(qPrintable("chkForeskrift" + QString::number(index + 1)), caption);
    edit = characters ? MakeEdit(qPrintable("edForeskrift" + QString::number(index + 1)), caption, characters) : nullptr;
    box->setMinimumWidth(std::max(int(ui::Wide::Name) + 20, box->sizeHint().width()));
    if (edit)
        on(box, &QCheckBox::toggled, this, [this, edit = edit](bool ticked) {
            if (ticked && !busy_)
                edit->setFocus();
        });
    return edit ? ui::row(box, edit) : ui::Item(box);
}

ui::Item CertificateForm::MakeLevel(int index, const QString &caption)
{
    const QString percent = QString::number(sickLeavePercents[index]);
    Level &level = levels_[index] = {MakeBox(qPrintable("chkMedBed" + percent), caption), MakeDate("ddCalFrom" + percent), MakeDate("ddCalTom" + percent)};
    on(level.box, &QCheckBox::toggled, this, [this, &level](bool ticked) {
        if (ticked && !busy_ && ChangedPeriod(level, level.to))         // its days from before may be those of another level by now
            level.from->setFocus();
    });
    for (TZVDropDownMonthCalendar *const field : {level.from, level.to}) {
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this, &level, field] { ChangedPeriod(level, field); });
        on(field, &TZVDropDownMonthCalendar::PopUpClose, this, [this, &level, field] { ChangedPeriod(level, field); });
    }
    return ui::row(level.box, ui::CaptionedField(level.from, tr("fr.o.m. (år, mån, dag) ")), ui::CaptionedField(level.to, tr("längst t.o.m. (år,mån,dag)")));
}

NumberedChoices *CertificateForm::MakeChoices()
{
    auto *const choices = new NumberedChoices(this);
    on(choices, &QButtonGroup::idToggled, this, [this](int, bool chosen) {
        if (chosen)
            ChangedData();
    });
    return choices;
}

void CertificateForm::Show(const Certificate &c, const QString &comment)
{
    const QScopedValueRollback busy(busy_, true);
    const std::pair<QWidget *, QString> texts[] = {
        {memDiagnos, c.diagnosis}, {edDiagnos, c.diagnosisCode}, {memAnamnes, c.anamnesis}, {memStatus, c.status}, {memBegransning, c.limitation},
        {memWorkingWith, c.workTasks}, {memWorkCapacity, c.workCapacity}, {memOtherInfo, c.other}, {memComment, comment}};
    for (const auto &[field, text] : texts)
        ui::SetFieldValue(field, text);
    chkSmL->setChecked(c.sml);
    chkRehabCompHC->setChecked(c.companyHealthCare);
    for (int i = 0; const auto &[box, date] : sources_) {
        box->setChecked(!c.sources[i].isEmpty());
        date->SetDate(CertificateDate(c.sources[i++]));
    }
    for (int i = 0; const auto &[box, edit] : measures_) {
        const Certificate::Measure &measure = c.measures[i++];
        box->setChecked(measure.checked);
        if (edit)
            ui::SetFieldValue(edit, measure.text);
    }
    for (int i = 0; const Level &level : levels_) {
        const Certificate::Period &period = c.periods[i++];
        level.box->setChecked(!period.from.isEmpty());
        level.from->SetDate(CertificateDate(period.from));
        level.to->SetDate(CertificateDate(period.to));
    }
    for (const auto &[choices, number] : {std::pair(rehab_, c.rehab), {work_, c.workStatus}, {prognosis_, c.prognosis}, {travel_, c.travel},
                                          {contact_, c.contact}}) {
        choices->Choose(0);
        choices->Choose(number);
    }
    EnableFields();
}

Certificate CertificateForm::Get() const
{
    using ui::FieldText;
    const auto day = [](const TZVDropDownMonthCalendar *field) { return CertificateDate(DateOrEmpty(field)); };
    Certificate c{.sml = chkSmL->isChecked(), .diagnosis = FieldText(memDiagnos), .diagnosisCode = edDiagnos->text(), .anamnesis = FieldText(memAnamnes),
                  .status = FieldText(memStatus), .limitation = FieldText(memBegransning), .rehab = rehab_->checkedId(),
                  .companyHealthCare = chkRehabCompHC->isChecked(), .workStatus = work_->checkedId(), .workTasks = FieldText(memWorkingWith),
                  .workCapacity = FieldText(memWorkCapacity), .prognosis = prognosis_->checkedId(), .travel = travel_->checkedId(),
                  .contact = contact_->checkedId(), .other = FieldText(memOtherInfo)};
    for (int i = 0; const auto &[box, date] : sources_)
        c.sources[i++] = box->isChecked() ? day(date) : QString();
    for (int i = 0; const auto &[box, edit] : measures_)
        c.measures[i++] = {box->isChecked(), edit ? edit->text() : QString()};
    for (int i = 0; const Level &level : levels_)
        c.periods[i++] = level.box->isChecked() ? Certificate::Period{day(level.from), day(level.to)} : Certificate::Period();
    return c;
}

QString CertificateForm::GetComment() const
{
    return ui::FieldText(memComment);
}

void CertificateForm::FocusFirst()
{
    Focus(memDiagnos);
}

// What stands behind a box waits in grey while that is unticked: it can be a slip.
void CertificateForm::EnableFields()
{
    const QScopedValueRollback busy(busy_, true);
    for (const auto &[box, date] : sources_)
        date->setEnabled(box->isChecked());
    for (const Level &level : levels_)
        for (QWidget *const date : {level.from, level.to})
            date->setEnabled(level.box->isChecked());
    for (const auto &[box, edit] : measures_)
        if (edit)
            edit->setEnabled(box->isChecked());
    memWorkingWith->setEnabled(work_->checkedId() == wsWorking);
}

void CertificateForm::ChangedData()
{
    if (busy_)
        return;
    EnableFields();
    emit Changed();
    for (Memo &memo : memos_)
        CheckMemoLimits(memo);
}

void CertificateForm::ChangedMemo(Memo &memo)
{
    if (!busy_) {
        // What does not fit is not let in; a longer text that was stored stays whole.
        const bool grew = Length(memo.field) > memo.before;
        QTextCursor cursor = memo.field->textCursor();
        const auto excess = [&, room = std::max(memo.characters, memo.before)] { return Length(memo.field) - room; };
        if (excess() > 0 && !memo.field->document()->isRedoAvailable()) {       // what Ctrl+Z brings back is not cut: that took letters of other words
            const QScopedValueRollback busy(busy_, true);
            cursor.joinPreviousEditBlock();
            while (excess() > 0 && !cursor.atStart()) {     // by halves, since a line break counts as two; letter by letter a long text takes minutes
                cursor.movePosition(QTextCursor::PreviousCharacter, QTextCursor::KeepAnchor, (excess() + 1) / 2);
                cursor.removeSelectedText();
            }
            cursor.endEditBlock();
        }
        ChangedData();
        if (grew && Length(memo.field) == memo.characters)
            MessageDlgDefault(FullText(memo.field->toolTip(), memo.characters), mtWarning, mbOK);
    }
    memo.before = Length(memo.field);
}

bool CertificateForm::CheckMemoLimits(Memo &memo)
{
    const QTextDocument &text = *memo.field->document();
    if (memo.lines == anyLines || (text.blockCount() <= memo.lines && Length(memo.field) <= memo.characters))
        return true;
    const QScopedValueRollback busy(busy_, true);
    MessageDlgDefault(tr("%1 kan vara högst %2 rader eller %3 tecken.").arg(memo.field->toolTip()).arg(memo.lines).arg(memo.characters), mtWarning, mbOK);
    Focus(memo.field);
    if (text.blockCount() > memo.lines) {
        QTextCursor rest(text.findBlockByNumber(memo.lines - 1));
        rest.joinPreviousEditBlock();       // Ctrl+Z then brings back a last line that was pushed out
        rest.movePosition(QTextCursor::EndOfBlock);
        rest.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
        rest.removeSelectedText();
        rest.endEditBlock();
    }
    return false;
}

QString CertificateForm::FullText(const QString &field, int characters)
{
    return tr("%1 kan innehålla högst %2 tecken.").arg(field).arg(characters);
}

bool CertificateForm::ChangedPeriod(const Level &level, TZVDropDownMonthCalendar *field)
{
    if (busy_ || field->IsDateEmpty())
        return true;
    const auto refuse = [this, field](const QString &why) {
        field->Clear();                     // first: the box takes the focus, and a field that is left reads its text again
        MessageDlgDefault(why, mtError, mbOK);
        Focus(field);
        return false;
    };
    const DateTime day = field->GetDate(), from = DateOrEmpty(level.from), to = DateOrEmpty(level.to);
    const bool isWhole = !from.IsEmpty() && !to.IsEmpty();
    if (isWhole && to < from)
        return refuse(tr("T.o.m-datum måste vara större än Fr.o.m-datum"));
    for (const Level &other : levels_) {
        const DateTime begins = DateOrEmpty(other.from), ends = DateOrEmpty(other.to);
        const bool isTaken = &other != &level && other.box->isChecked() && !begins.IsEmpty() && !ends.IsEmpty();
        if (isTaken && (isWhole ? from <= ends && begins <= to : begins <= day && day <= ends))
            return refuse(tr("Felaktigt datum. Perioder överlappar varandra."));
    }
    return true;
}

void CertificateForm::Focus(QWidget *field)
{
    for (int i = 0; i < count(); ++i)
        if (widget(i)->isAncestorOf(field)) {
            setCurrentIndex(i);
            field->setFocus();
            static_cast<QScrollArea *>(widget(i))->ensureWidgetVisible(field);
        }
}

bool CertificateForm::Refuse(QWidget *field, const QString &why)
{
    MessageDlgDefault(why, mtWarning, mbOK);
    Focus(field);
    return false;
}

bool CertificateForm::ValidateCertificate(const CertificateFlags &mandatory, bool sending)
{
    // "Save" does not take the focus: a day that stands as it was typed ("240301", "+14") has not met the rules yet.
    for (const Level &level : levels_)
        for (TZVDropDownMonthCalendar *const field : {level.from, level.to})
            if (level.box->isChecked() && field->text() != DateToDisplayString(false, DateOrEmpty(field)) && !ChangedPeriod(level, field))
                return false;
    const Certificate c = Get();
    const auto ticked = std::ranges::count_if(levels_, [](const Level &level) { return level.box->isChecked(); });
    const QString noLevel = tr("8.  Alternativ för \"Arbetsförmågan bedöms\".");
    if (sending && ticked > 1)
        return Refuse(levels_[0].box, tr("Kontroll eletroniskt sjukintyg. %1").arg('\n')
                                          + tr("8.  Endast ett datumintervall kan skickas elektroniskt för \"Arbetsförmågan bedöms\"."));
    const auto lacksDate = [](const Level &level) { return level.box->isChecked() && (level.from->IsDateEmpty() || level.to->IsDateEmpty()); };
    if ((!mandatory[maLevels] && !ticked) || std::ranges::any_of(levels_, lacksDate))
        return Refuse(levels_[0].box, tr("Oavsett obligatoriska inställningar måste minst ett datumintervall anges för %1").arg('\n') + noLevel);

    QString missing;
    QWidget *first = nullptr;
    const auto lacks = [&](bool lacking, QWidget *field, const QString &text) {
        if (!lacking)
            return;
        missing += text + '\n';
        first = first ? first : field;
    };
    if (!c.sml) {
        const auto isTicked = [](const auto &source) { return source.first->isChecked(); };
        const auto hasNoDate = [](const auto &source) { return source.first->isChecked() && source.second->IsDateEmpty(); };
        lacks(c.diagnosis.isEmpty() && (mandatory[maDiagnosis] || sending), memDiagnos, tr("2.  Diagnos/-er eller symptom."));
        lacks(c.diagnosisCode.isEmpty() && (mandatory[maCode] || sending), edDiagnos, tr("2.  Diagnoskod."));
        lacks(c.anamnesis.isEmpty() && mandatory[maAnamnesis], memAnamnes, tr("3.  Anamnes (aktuell sjukdom)."));
        lacks(c.status.isEmpty() && mandatory[maStatus], memStatus, tr("4.  Status, objektiva undersökningsfynd."));
        lacks(std::ranges::any_of(sources_, hasNoDate), sources_[0].first, tr("4.  Datum för valt alternativ i \"Uppgifterna baseras på\"."));
        lacks(std::ranges::none_of(sources_, isTicked) && mandatory[maSources], sources_[0].first, tr("4.  Alternativ för \"Uppgifterna baseras på\"."));
        lacks(c.limitation.isEmpty() && mandatory[maLimitation], memBegransning, tr("5.  Begränsning av patientens förmåga/aktivitet."));
        lacks(!c.rehab && !c.companyHealthCare && mandatory[maRehab], rehab_->button(0),
              tr("7.  Alternativ för \"Är arbetslivsinriktad rehabilitering aktuell\"."));
    }
    lacks(c.workStatus == wsNone && mandatory[maWorkStatus], work_->button(wsWorking), tr("8.  Ange om patienten arbetar, är arbetslös eller vårdar barn."));
    lacks(c.workStatus == wsWorking && c.workTasks.isEmpty() && mandatory[maWorkStatus], memWorkingWith, tr("8.  Ange arbetsuppgifternas art."));
    lacks(!ticked, levels_[0].box, noLevel);
    lacks(!CheckMemoLimits(*std::ranges::find(memos_, memWorkCapacity, &Memo::field)) || (c.workCapacity.isEmpty() && mandatory[maWorkCapacity]),
          memWorkCapacity, tr("9.  Avvikelse från försäkringsmedicinska riktlinjer."));
    lacks(!c.prognosis && mandatory[maPrognosis], prognosis_->button(0), tr("10. Alternativ för \"Prognos\"."));
    lacks(!c.travel && mandatory[maTravelAndContact], travel_->button(0), tr("11. Alternativ för \"Resor\"."));
    lacks(!c.contact && mandatory[maTravelAndContact], contact_->button(0), tr("12. Alternativ för \"Kontakt med FK\"."));
    lacks(c.other.isEmpty() && mandatory[maOther], memOtherInfo, tr("13. Alternativ för \"Övrigt\"."));
    return !first || Refuse(first, tr("Kontroll sjukintyg. %1Följande ej ifyllda fält är angivna som obligatoriska:%1").arg('\n') + missing);
}

// Tab leads from the last field of a page to the first of the next, and back. The page that a click on another tab has hidden asks here, too.
bool CertificateForm::focusNextPrevChild(bool next)
{
    QWidget *const from = focusWidget();
    if (from && !from->isVisible())
        return QTabWidget::focusNextPrevChild(next);
    const auto &[lastBox, lastEdit] = measures_.back();
    QWidget *const lastOfFirst = lastEdit->isEnabled() ? static_cast<QWidget *>(lastEdit) : lastBox;
    QWidget *to = nullptr;
    if (next)
        to = from == lastOfFirst ? static_cast<QWidget *>(rehab_->checkedButton()) : from == memOtherInfo ? memComment : nullptr;
    else
        to = from == memComment ? memOtherInfo : rehab_->buttons().contains(from) ? lastOfFirst : nullptr;
    if (!to)
        return QTabWidget::focusNextPrevChild(next);
    Focus(to);
    return true;
}

#include "moc_sicklist_form.cpp"
