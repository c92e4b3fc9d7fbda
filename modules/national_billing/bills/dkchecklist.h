#pragma once

// A few states to tick, as high as its items.
class DkCheckList : public QListWidget {
public:
    DkCheckList(const char *name, const QStringList &texts, int ticked)         // the first so many are ticked
    {
        setObjectName(name);
        addItems(texts);
        for (int i = 0; i < count(); ++i)
            item(i)->setCheckState(i < ticked ? Qt::Checked : Qt::Unchecked);
        setSizeAdjustPolicy(AdjustToContents);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }

    bool IsTicked(int index) const { return item(index)->checkState() == Qt::Checked; }
    QSize sizeHint() const override { return {sizeHintForColumn(0) + 2 * frameWidth(), count() * sizeHintForRow(0) + 2 * frameWidth()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
};
