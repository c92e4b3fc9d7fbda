#include "modules/child_health/development/stepframes.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/memofield.h"
#include "controls/layout.h"
#include "controls/style.h"

namespace {
enum { answerColumn, textColumn, commentColumn, remarkColumn };

QLabel *Heading(const QString &text)
{
    auto *const label = new QLabel(text);
    label->setFont(TextFont(TextStyle::Bold));
    return label;
}
}

AgeStepFrame::AgeStepFrame(int examType, bool withRU, int line, int columns) : step_(*FindAgeStep(examType)), grid_(new QGridLayout(this))
{
    grid_->setContentsMargins(0, 0, 0, 0);
    grid_->setHorizontalSpacing(8);
    grid_->setVerticalSpacing(3);
    grid_->setColumnStretch(textColumn, 1);
    DevelopmentCategory category = dcNone;
    for (const AgeStepRow &row : step_.rows) {
        if (row.category == dcRU && !withRU)
            break;
        if (std::exchange(category, row.category) != row.category) {
            auto *const rule = new QFrame;
            rule->setFrameShape(QFrame::HLine);
            rule->setFrameShadow(QFrame::Sunken);
            grid_->addWidget(rule, line++, 0, 1, columns);
            grid_->addWidget(Heading(GetCategoryCaption(category) + ':'), line++, 0, 1, columns);
        }
        auto *const answer = new ChoiceBox;
        answer->setObjectName(QString("cmb") + row.stem);
        answer->setAccessibleName(GetCategoryCaption(category) + ' ' + row.text);
        answer->setMinimumWidth(int(ui::Wide::Number));
        answer->addItems(AnswersOf(category));
        answer->setCurrentIndex(-1);
        on(answer, &QComboBox::currentIndexChanged, this, [this] { emit OnChange(); });
        grid_->addWidget(answer, line, answerColumn);
        grid_->addWidget(new QLabel(row.text), line, textColumn);
        answers_ << answer;
        lines_ << line++;
    }
}

void AgeStepFrame::SetValues(const TChildDevSettingValuesArray &values)
{
    if (values.isEmpty())
        return Reset();
    for (int row = 0; row < std::min(values.size(), step_.rows.size() - 1); ++row)
        answers_[row]->setCurrentIndex(values[row]);
}

void AgeStepFrame::Reset()
{
    SetValues(TChildDevSettingValuesArray(step_.rows.size() - 1, 1));
}

void AgeStepFrame::FollowInTabOrder(QWidget *before)
{
    for (const int line : std::as_const(lines_))
        for (const int column : {answerColumn, commentColumn, remarkColumn})
            if (const QLayoutItem *const item = grid_->itemAtPosition(line, column))
                setTabOrder(std::exchange(before, item->widget()), item->widget());
}

TZVChildDevelopBase::TZVChildDevelopBase(int examType) : AgeStepFrame(examType, true, 1, 4), ExamType(examType)
{
    setObjectName(step_.frame);
    grid_->setColumnStretch(textColumn, 0);
    grid_->setColumnStretch(commentColumn, 1);
    grid_->setColumnMinimumWidth(textColumn, int(ui::Wide::LongChoice));
    grid_->addWidget(Heading(tr("Kommentar:")), 0, commentColumn);
    grid_->addWidget(Heading(tr("Avvikelse:")), 0, remarkColumn);
    for (int i = 0; const AgeStepRow &row : step_.rows) {
        auto *const comment = new TZVMemoField;
        comment->setObjectName(examType == 1 && row.category == dcRU ? "memRU" : QString("mem") + row.stem);
        comment->setAccessibleName(tr("Kommentar:") + ' ' + row.text);
        auto *const remark = ui::MakeField<QCheckBox>(row.checkBox);
        remark->setAccessibleName(tr("Avvikelse:") + ' ' + row.text);
        on(comment, &QLineEdit::textChanged, this, [this] { emit OnChange(); });
        on(remark, &QCheckBox::toggled, this, [this] { emit OnChange(); });
        grid_->addWidget(comment, LineOf(i), commentColumn);
        grid_->addWidget(remark, LineOf(i++), remarkColumn, Qt::AlignCenter);
        comments_ << comment;
        remarks_ << remark;
    }
}

void TZVChildDevelopBase::ApplyDefaults(const TZVChildDevelopmentSettings &settings)
{
    QList<int> entered;
    for (const QComboBox *const answer : std::as_const(answers_))
        entered << answer->currentIndex();
    SetValues(settings.GetValues(step_));
    for (int row = 0; row < answers_.size(); ++row)
        if (entered[row] > 0 || remarks_[row]->isChecked() || !comments_[row]->GetText().isEmpty() || ChoiceBox::Of(answers_[row])->IsUnknown())
            answers_[row]->setCurrentIndex(entered[row]);
}

TXMLChildDevelopmentXSD TZVChildDevelopBase::SaveToDocument() const
{
    const TXMLChildDevelopmentXSD document = NewChildDevelopmentXSD();
    for (int i = 0; i < step_.rows.size(); ++i) {
        const AgeStepRow &row = step_.rows[i];
        const auto item = ItemsOf(document, row.category).Add();
        if (row.category != dcLanguage && row.category != dcRU)
            item.SetName(row.text);
        else if (ExamType != 1)
            item.SetName(" ");
        item.SetValue(answers_[i]->currentText());
        item.SetComment(comments_[i]->GetText());
        item.SetRemark(remarks_[i]->isChecked());
    }
    return document;
}

void TZVChildDevelopBase::LoadFromDocument(const TXMLChildDevelopmentXSD &document)
{
    for (int i = 0; const ExaminationItem &item : ItemsOfRows(step_, document)) {
        const bool isSense = item.category >= dcLanguage && item.category != dcRU;
        answers_[i]->setCurrentIndex(int(AnswersOf(item.category).indexOf(isSense ? NormaliseValue(item.value) : item.value)));
        comments_[i]->SetText(item.comment);
        remarks_[i++]->setChecked(item.remark);
    }
}

TChildDevSettingValuesArray TZVSettingsChildDevelopBase::GetValues() const
{
    TChildDevSettingValuesArray values;
    for (const QComboBox *const answer : answers_)
        values << std::max(answer->currentIndex(), 0);
    return values;
}

#include "moc_stepframes.cpp"
