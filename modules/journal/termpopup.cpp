#include "modules/journal/termpopup.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "controls/richtext/copiedtext.h"
#include "core/base/dates.h"
#include "modules/journal/keywordedit.h"

namespace {
// As wide as its longest entry, and high enough for most lists.
void FitSize(QAbstractItemView *list, int rows, int least)
{
    constexpr int most = 24;
    const int width = list->sizeHintForColumn(0) + list->verticalScrollBar()->sizeHint().width() + 5;
    list->setFixedSize(std::clamp(width, least, 500), std::max(list->sizeHintForRow(0), 20) * std::clamp(rows, 2, most) + 2);
}

class TPopupSingleSelection : public PickList {
public:
    explicit TPopupSingleSelection(const TzvTerm &term)
    {
        setObjectName("lstValues");
        setFrameShape(QFrame::NoFrame);
        for (const TermValue &value : term.GetValues())
            if (findItems(value.termName, Qt::MatchExactly).isEmpty())
                (new QListWidgetItem(value.termName, this))->setData(Qt::UserRole, value.termID.value);
    }
    void SetValue(const QString &text) { setCurrentRow(Find(text)); }
    std::optional<QString> GetValue() const { return currentItem() ? std::optional(currentItem()->text()) : std::nullopt; }
    bool LeadsOn(const QString &letter) const { return GoesOn(word_ + letter) || GoesOn(letter); }

protected:
    // However long the user pauses: "1" and "0" are 10. What leads no further begins another value.
    bool GoesOn(const QString &word) const override { return !findItems(word, Qt::MatchStartsWith).isEmpty(); }
    // That of the view would make the first value the current one, unasked.
    void focusInEvent(QFocusEvent *event) override { QAbstractScrollArea::focusInEvent(event); }
};

class TPopupMultiSelection : public TPopupSingleSelection {
public:
    explicit TPopupMultiSelection(const TzvTerm &term) : TPopupSingleSelection(term)
    {
        for (int i = 0; i < count(); ++i)
            item(i)->setCheckState(Qt::Unchecked);
    }
    // Values that the term has lost stand in the list as well, or they would vanish from the note without a word.
    void SetValue(const QString &text)
    {
        QList<QListWidgetItem *> ticked;
        QStringList lost;
        for (const QString &part : text.split(',', Qt::SkipEmptyParts))
            if (QListWidgetItem *const value = item(Find(part.trimmed())); value && value->text().size() == part.trimmed().size())
                ticked << value;
            else if (!part.trimmed().isEmpty())
                lost << part.trimmed();
        if (!ticked.isEmpty())
            for (const QString &value : lost)
                ticked << new QListWidgetItem(value, this);
        for (QListWidgetItem *value : ticked)
            value->setCheckState(Qt::Checked);
        setCurrentRow(0);
        hadValues_ = !ticked.isEmpty();
    }
    std::optional<QString> GetValue() const
    {
        QStringList values;
        for (int i = 0; i < count(); ++i)
            if (item(i)->checkState() == Qt::Checked)
                values << item(i)->text();
        return values.isEmpty() && !hadValues_ ? std::nullopt : std::optional(values.join(','));
    }

private:
    bool hadValues_ = false;
};

class TPopupMaskEdit : public PlainLine {
public:
    TPopupMaskEdit(const TzvTerm &term, const QString &text)
    {
        setObjectName("edtValue");
        setFrame(false);
        setText(text);
        if (term.inputType == TermInput::Number || term.inputType == TermInput::Mask)
            ui::SetMask(this, term.inputType == TermInput::Number ? NumericValueMask() : term.regExp);
        if (!hasAcceptableInput())                      // a text, beside which the value is typed
            clear();
        setFixedSize(std::clamp(fontMetrics().horizontalAdvance(text) + 20, 160, 400), 26);
    }
};

// All keywords or those of the casebook, which begin with what is typed.
class TFrameTermPopup : public QWidget {
public:
    TFrameTermPopup(const Recordset &allKeywords, const Recordset &caseBookKeywords, TermID current, const QString &searchText)
        : all_(Read(allKeywords)), own_(Read(caseBookKeywords)), current_(current)
    {
        edtSearchTerm->setObjectName("edtSearchTerm");
        edtSearchTerm->setText(searchText);
        edtSearchTerm->setClearButtonEnabled(true);
        dbgTerms->setObjectName("dbgTerms");
        dbgTerms->setFrameShape(QFrame::NoFrame);
        dbgTerms->setUniformItemSizes(true);
        dbgTerms->setModel(&names_);
        dbgTerms->setFocusPolicy(Qt::NoFocus);          // the arrows move in it while the search keeps the focus
        cbShowAll->setObjectName("cbShowAll");
        cbShowAll->setText(TTermPopupControl::tr("Show &all keywords"));
        const bool isOwn = std::ranges::count(own_, current, &TermValue::termID);
        cbShowAll->setChecked(own_.isEmpty() || (current && !isOwn));
        auto *const box = new QVBoxLayout(this);
        box->setContentsMargins(4, 4, 4, 4);
        box->setSpacing(4);
        for (QWidget *widget : std::initializer_list<QWidget *>{edtSearchTerm, dbgTerms, cbShowAll})
            box->addWidget(widget);
        cbShowAll->setVisible(!own_.isEmpty());         // only now, or it is a window for a moment and takes the keys
        QPushButton *const btnCancel = ui::button("btnCancel", TTermPopupControl::tr("Cancel"));
        box->addWidget(btnCancel, 0, Qt::AlignRight);
        on(btnCancel, &QPushButton::clicked, this, [this] { CloseHost(this, mrCancel); });
        names_.setStringList(Names(all_));
        FitSize(dbgTerms, 12, 200);
        on(edtSearchTerm, &QLineEdit::textChanged, this, &TFrameTermPopup::ApplyFilter);
        on(cbShowAll, &QCheckBox::clicked, this, [this] {
            ApplyFilter();
            edtSearchTerm->setFocus();
        });
        ApplyFilter();
    }

    TermValue Current() const { return shown_.value(dbgTerms->currentIndex().row()); }
    void Move(QKeyEvent *key) { QCoreApplication::sendEvent(dbgTerms, key); }

    QLineEdit *const edtSearchTerm = new QLineEdit;
    QListView *const dbgTerms = new QListView;
    QCheckBox *const cbShowAll = new QCheckBox;

private:
    static QList<TermValue> Read(Recordset rows)
    {
        QList<TermValue> terms;
        const bool hasActive = rows.IsOpen() && rows.HasField(u"Active");
        if (rows.IsOpen()) {
            rows.SetFiltered(false);
            for (rows.First(); !rows.Eof(); rows.Next())
                if (!hasActive || rows.Bool("Active"))
                    terms << TermValue{rows.Get<TermID>("TermID"), rows.Text("TermName")};
        }
        return terms;
    }
    static QStringList Names(const QList<TermValue> &terms)
    {
        QStringList names;
        for (const TermValue &term : terms)
            names << term.termName;
        return names;
    }
    void ApplyFilter()
    {
        shown_.clear();
        const QString text = edtSearchTerm->text();
        int current = 0;
        for (const TermValue &term : cbShowAll->isChecked() ? all_ : own_)
            if (term.termName.startsWith(text, Qt::CaseInsensitive)) {
                if (term.termID == current_)
                    current = int(shown_.size());
                shown_ << term;
            }
        names_.setStringList(Names(shown_));
        dbgTerms->setCurrentIndex(names_.index(FindTyped(text, current, int(shown_.size()), [this](int row) { return shown_[row].termName; })));
    }

    const QList<TermValue> all_, own_;
    const TermID current_;
    QList<TermValue> shown_;
    QStringListModel names_;
};
}

QString NumericValueMask()
{
    return "[+|-]?[0-9]+[\\" + QLocale().decimalPoint() + "]?[0-9]*";
}

bool MatchesRegExMask(const QString &mask, const QString &text)
{
    // Some masks would try for minutes on a text that does not fit.
    const QRegularExpression expression("(*LIMIT_MATCH=1000000)" + QRegularExpression::anchoredPattern(mask));
    return expression.isValid() && expression.match(text).hasMatch();
}

bool IsValidTermValue(const QString &text, const TzvTerm &term)
{
    const bool fits = text.size() <= TTermPopupControl::longestValue;
    DateTime date;
    switch (term.inputType) {
    case TermInput::Text: return fits;
    case TermInput::Mask: return fits && MatchesRegExMask(term.regExp, text);
    case TermInput::Number: return fits && MatchesRegExMask(NumericValueMask(), text);
    case TermInput::Date: return fits && TryParseDate(text, date);
    case TermInput::SingleValue: return term.HasValue(text);
    case TermInput::MultipleValues: return std::ranges::all_of(text.split(','), [&](const QString &part) { return term.HasValue(part.trimmed()); });
    case TermInput::None: break;
    }
    return false;
}

TTermPopupControl::TTermPopupControl(QWidget *owner, TZVKeyWordRVEdit *editor, std::function<const TzvTerm &(TermID)> getTerm)
    : QObject(owner), form_(TZVfrmPopUp::CreatePopUp(owner)), editor_(editor), getTerm_(std::move(getTerm))
{
    form_->SetTakesKeysAtOnce();
    form_->SetScreenPoints(true);
    form_->SetOnPopHide([this] { PopupHidden(); });
    // The desktop cannot lock the screen while a window has all keys, and the record would lie open when the user is called away.
    away_.setInterval(std::chrono::minutes(3));
    on(&away_, &QTimer::timeout, this, &TTermPopupControl::Leave);
}

TTermPopupControl::~TTermPopupControl()
{
    form_->SetOnPopHide({});
}

void TTermPopupControl::Close()
{
    form_->ClosePopUp();
}

void TTermPopupControl::Leave()
{
    if (IsOpen())
        form_->close();
}

void TTermPopupControl::PopUp(const QRect &caret, QWidget *contents, QWidget *focus)
{
    focus->installEventFilter(this);
    form_->SetContents(contents);
    focus->setFocus();
    form_->PopUp(QPoint(caret.x(), caret.y() + caret.height()), caret.height());
    away_.start();
}

void TTermPopupControl::ShowTermList(const QRect &caret, const Recordset &allKeywords, TermID current, const QString &searchText,
                                     const Recordset &caseBookKeywords)
{
    auto *const frame = new TFrameTermPopup(allKeywords, caseBookKeywords, current, searchText);
    confirm_ = [=, this] {
        const TermValue term = frame->Current();
        if (!term.termID)
            return;
        emit OnTermSelected(term.termName, term.termID);
        Close();
    };
    leave_ = {};
    on(frame->dbgTerms, &QListView::doubleClicked, this, [this] { confirm_(); });
    // Who types on, sees nothing offered any more and means his text: he did not look, or came here by mistake. Not who has a keyword to replace:
    // his typing error would part its name.
    on(frame->edtSearchTerm, &QLineEdit::textChanged, this, [=, this, before = searchText](const QString &text) mutable {
        const bool isLonger = text.size() > std::exchange(before, text).size();
        if (!isLonger || current || frame->Current().termID)
            return;
        const auto same = std::ranges::mismatch(searchText, text).in1 - searchText.begin();
        WriteInNote(searchText.size() - same, text.mid(same));
    });
    auto tell = [=, this] { ItemChanged(frame->Current().termID, 0); };
    on(frame->dbgTerms->selectionModel(), &QItemSelectionModel::currentChanged, this, tell);
    PopUp(caret, frame, frame->edtSearchTerm);
    tell();
}

void TTermPopupControl::ShowValueInput(const QRect &caret, TermID termID, const QString &text)
{
    const TzvTerm &term = getTerm_(termID);
    QWidget *input = nullptr;
    std::function<std::optional<QString>()> value;      // none: nothing is chosen, and the text of the note stays
    bool takesChanges = false;                          // not where a value is only highlighted, unless it was typed in full
    bool showsText = IsValidTermValue(text.trimmed(), term);        // what it shows the user can change there
    auto list = [&](auto *values) {
        on(values, &QListWidget::itemClicked, this, [this] {
            isLooking_ = true;
            away_.start();
        });
        on(values, &QListWidget::currentItemChanged, this, [this](QListWidgetItem *item) {
            if (item)
                ItemChanged(TermID(item->data(Qt::UserRole).toInt()), 0);
        });
        values->SetValue(text);
        FitSize(values, values->count(), 150);
        value = [values] { return values->GetValue(); };
        input = values;
    };
    if (term.inputType == TermInput::MultipleValues) {
        auto *const values = new TPopupMultiSelection(term);
        list(values);
        takesChanges = true;
        showsText = bool(values->GetValue());
    } else if (term.inputType == TermInput::SingleValue) {
        auto *const values = new TPopupSingleSelection(term);
        list(values);
        on(values, &QListWidget::itemDoubleClicked, this, [this] { ValueChosen(); });
    } else if (term.inputType == TermInput::Date) {
        auto *const calendar = new TZVMonthCalendar;
        calendar->SetWeekNumbers(true);
        calendar->SetShowTodayCircle(false);
        DateTime date;
        calendar->SetDate(TryParseDate(text, date) ? date : Today());
        value = [calendar] { return DateTimeToXMLDate(calendar->GetDate()); };
        on(calendar, &TZVMonthCalendar::Select, this, [this] { ValueChosen(); });
        on(calendar, &TZVMonthCalendar::Cancel, this, &TTermPopupControl::Close);
        input = calendar;
    } else if (term.inputType != TermInput::None) {
        auto *const edit = new TPopupMaskEdit(term, text);
        value = [edit] { return edit->text(); };
        input = edit;
        takesChanges = true;
        showsText = !edit->text().isEmpty();
    }
    if (!input)
        return;
    const auto tell = [=, this](const QString &chosen) {
        const bool isBesideText = !showsText && !chosen.startsWith(text.trimmed(), Qt::CaseInsensitive);
        if (!isBesideText || !chosen.isEmpty())
            emit OnValueSelected(chosen, isBesideText);
    };
    confirm_ = [=, this] {
        const std::optional<QString> chosen = value();
        if (!chosen)
            return Close();
        const bool isLong = qobject_cast<QLineEdit *>(form_->GetContents()) && chosen->size() > longestValue;
        form_->SetCloseOnDeactivate(false);
        if (isLong)
            MessageDlgDefault(tr("Values are limited to %d characters!").replace("%d", QString::number(longestValue)), mtError, mbOK);
        const bool fits = !isLong && TypedField::Check(form_);
        form_->SetCloseOnDeactivate(true);
        if (!fits) {
            form_->show();                              // the message has hidden it
            return form_->GetContents()->setFocus();
        }
        tell(*chosen);
        Close();
    };
    leave_ = [=, this, before = value()] {
        const std::optional<QString> now = value();
        if (takesChanges ? now != before : now && now->compare(typed_, Qt::CaseInsensitive) == 0)
            tell(*now);
    };
    typed_.clear();
    isLooking_ = false;
    PopUp(caret, input, input->focusProxy() ? input->focusProxy() : input);
}

void TTermPopupControl::ValueChosen()
{
    confirm_();
}

void TTermPopupControl::ItemChanged(TermID term, int flag)
{
    item_ = term;
    flag_ = flag;
    emit OnItemChanged(term, flag);
}

void TTermPopupControl::PopupHidden()
{
    away_.stop();
    if (form_->WasLeft() && leave_)
        guarded(this, leave_);
    if (editor_)
        editor_->setFocus();
    ItemChanged(TermID(-1), 1);
    emit OnPopupHidden();
}

void TTermPopupControl::WriteInNote(qsizetype replaced, const QString &text)
{
    Close();
    if (!editor_)
        return;
    const TParaPos caret = editor_->GetCaretParaPos();
    editor_->SetParaSelection({caret.Para, caret.Offset - int(replaced)}, caret);
    editor_->InsertText(text);
}

// What begins no value is text, and would be lost here. Who walks or clicks in a list to be ticked looks, and would lose his ticks.
bool TTermPopupControl::BelongsToNote(const QKeyEvent &key)
{
    const auto *const list = dynamic_cast<const TPopupSingleSelection *>(form_->GetContents());
    const QString text = key.text();
    isLooking_ |= key.key() == Qt::Key_Up || key.key() == Qt::Key_Down || key.key() == Qt::Key_PageUp || key.key() == Qt::Key_PageDown;
    const bool ticks = dynamic_cast<const TPopupMultiSelection *>(list);
    if ((!list && !qobject_cast<TZVMonthCalendar *>(form_->GetContents())) || (ticks && isLooking_) || text.isEmpty() || !text.front().isPrint()
        || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return false;
    typed_ += text;
    return (text != " " || (!ticks && !typed_.trimmed().isEmpty())) && (!list || !list->LeadsOn(text));
}

bool TTermPopupControl::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return QObject::eventFilter(object, event);
    away_.start();
    auto *const press = static_cast<QKeyEvent *>(event);
    int key = press->key();
    if (OnPopupKeyDown)
        guarded(this, [&] { OnPopupKeyDown(key, press->modifiers()); });
    if (!key && press->key())
        return true;
    auto *const frame = dynamic_cast<TFrameTermPopup *>(form_->GetContents());
    // Tab makes a keyword of what is typed, as it does in the note.
    if (key == Qt::Key_Return || key == Qt::Key_Enter || (frame && key == Qt::Key_Tab && !frame->edtSearchTerm->text().isEmpty())) {
        guarded(this, [this] { confirm_(); });
        return true;
    }
    if (BelongsToNote(*press)) {
        guarded(this, [this] { WriteInNote(0, typed_); });
        return true;
    }
    if (frame && (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown)) {
        frame->Move(press);
        return true;
    }
    return QObject::eventFilter(object, event);
}
