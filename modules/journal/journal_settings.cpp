#include "modules/journal/journal_settings.h"
#include "core/facade/journal.h"
#include "core/session/framedata.h"
#include "framework/captions.h"
#include "framework/modulesettings.h"

QSet<int> TZVJourSettings::CompressedModules() const
{
    QSet<int> modules;
    for (const QString &number : compressedView.split(',', Qt::SkipEmptyParts))
        modules << number.toInt();
    return modules;
}

TZVJournalSettingsFrame::TZVJournalSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent), clbModule_(new QListWidget)
{
    using namespace ui;
    using S = TZVJourSettings;
    setWindowTitle(tr("Chronological records"));
    helpContext = 109006;
    clbModule_->setObjectName("clbModule");
    clbModule_->setSortingEnabled(true);
    auto *const months = MakeField<QSpinBox>("EditMonth");
    months->setMaximum(1000);
    on(months->findChild<QLineEdit *>(), &QLineEdit::textEdited, months, [](const QString &text) {
        if (text.contains(QRegularExpression("\\D")))
            QApplication::beep();
    });
    setLayout(column(
        group(tr("Selection:"),
              bind_("cbDeleted", tr("Show deleted records"), &S::showDeleted),
              bind_("cbSelectedCasebook", tr("Show records in current casebook only"), &S::showSelectedCasebook),
              row(bind_(months, tr("Show"), &S::monthFilter), new QLabel(tr("months back (0 shows everything)")))),
        group(tr("Sort order:"),
              bind_("rdoDescending", tr("Date descending"), &S::dateAsc, false),
              bind_("rdoAscending", tr("Date ascending"), &S::dateAsc, true)),
        group(tr("View:"),
              bind_("rbDate", tr("Date"), &S::cbView, 0),
              bind_("rbTime", tr("Time"), &S::cbView, 1),
              bind_("cbShowAge", tr("Show age"), &S::showAge)),
        group(tr("Hide content:"), clbModule_)));
    bind_.OnChanged(this, [this] { SetModified(); });
    on(clbModule_, &QListWidget::itemChanged, this, [this] { SetModified(); });
}

TZVCustomSettings TZVJournalSettingsFrame::Node() const
{
    return ModuleSettings(GetModuleID());
}

void TZVJournalSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        TZVJourSettings settings = Node().Read<TZVJourSettings>();
        settings.cbView = settings.cbView == 1;
        bind_.Show(settings);
        const QSet<int> compressed = settings.CompressedModules();
        Recordset modules = CoJournal::CreateRemote(FrameData()->host)->GetJournalModules(FrameData()->ticket, myWork);
        for (modules.First(); !modules.Eof(); modules.Next())
            if (const int id = modules.Int("ModuleID"); id && IsCaseBookModule(id)) {
                auto *const line = new QListWidgetItem(CaseBookModuleNames(id), clbModule_);
                line->setData(Qt::UserRole, id);
                line->setCheckState(compressed.contains(id) ? Qt::Checked : Qt::Unchecked);
            }
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVJournalSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    TZVJourSettings settings = Node().Read<TZVJourSettings>();
    const QString before = settings.compressedView;
    settings.cbView = settings.cbView == 1;
    bind_.Read(settings);
    QStringList compressed;
    for (int i = 0; i < clbModule_->count(); ++i)
        if (const QListWidgetItem *const line = clbModule_->item(i); line->checkState() == Qt::Checked)
            compressed << line->data(Qt::UserRole).toString();
    settings.compressedView = compressed.join(',');
    Node().Write(settings);
    SetModified(false);
    if (settings.compressedView != before)
        PostPrivateUpdate(-1);          // the other values hold for views opened from now on
}

#include "moc_journal_settings.cpp"
