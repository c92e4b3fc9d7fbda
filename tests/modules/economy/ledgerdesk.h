#pragma once
#include "modules/economy/economyframe.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/paintedtexts.h"

// The same desk, for the frames of invoices, summations and claims.
class LedgerDesk : public RegisterDesk {
public:
    using RegisterDesk::RegisterDesk;

    EconomyFrame *Show(const QString &name, const EconomyFrame::Parameters &parameters = {}, TModuleClass kind = mcOverView)
    {
        if (!desk.active)
            desk.Show(0, 0);
        return desk.Open<EconomyFrame>(EconomyCommand(name, parameters, kind, vsView));
    }
    template<class Frame> Frame *Front() const
    {
        QApplication::processEvents();
        return qobject_cast<Frame *>(desk.active->GetActiveFrame());
    }

    static TZVTreeList *ListOf(const QWidget *frame) { return frame->findChild<TZVTreeList *>(); }
    // "a;b|c;d", of the columns with these captions
    static QString Cells(const QWidget *frame, const QStringList &captions)
    {
        const TZVTreeList *const list = ListOf(frame);
        QStringList lines;
        for (int row = 0; row < list->GetRowCount(); ++row) {
            QStringList cells;
            for (const QString &caption : captions)
                for (int column = 0; column < list->GetColCount(); ++column)
                    if (list->GetColumn(column)->GetCaption() == caption)
                        cells << list->GetRow(row)->GetText(column);
            lines << cells.join(';');
        }
        return lines.join('|');
    }
    static QString Figures(const QWidget *frame) { return frame->findChild<TRichView *>()->toPlainText().simplified(); }
    static QString Figure(const QString &label, double amount) { return QString(label + ' ' + MoneyText(Amount(amount), 2)).simplified(); }
    // On a small screen, too: what is seen of a sum would be read as another.
    static bool FiguresAreWhole(const QWidget *frame, double amount)
    {
        auto *const view = frame->findChild<TRichView *>();
        view->resize(650, 200);
        return !view->horizontalScrollBar()->maximum() && PaintedTexts(*view->viewport()).texts.contains(MoneyText(Amount(amount), 2));
    }
    static Step SaveAs(const QString &name)
    {
        return [name](QWidget &dialog) { ChooseFile(dialog, name); };
    }
    static QByteArray Contents(const QString &name)
    {
        QFile file(name);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
};
