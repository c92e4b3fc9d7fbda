#pragma once
#include "controls/panelhead.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richview.h"
#include "core/base/datetime.h"
#include "core/base/ids.h"

class Recordset;

// The preview of one record: a head above rows of label and text. It is as high as its text. Owners place it in a preview strip, on
// the page of a view or inside another preview.
//
//     preview->BeginUpdate();
//     preview->Head->SetImage(Icon("mail"));
//     preview->SetTextRow(0, tr("Headline:"), subject);
//     preview->EndUpdate();
class TfrmPreViewRich : public QWidget {
    Q_OBJECT
public:
    explicit TfrmPreViewRich(QWidget *parent = nullptr);

    TZVPanelHead *const Head;
    TRichView *const RichView1;
    bool Deleted = false;                               // two lines cross the text of a deleted record

    // Rows written outside of an update are shown at the next turn of the event loop; row 0 then begins anew, so that nothing stays
    // of the record shown before.
    void BeginUpdate();
    virtual void EndUpdate();
    void BeginPreview() { BeginUpdate(); }
    void EndPreview() { EndUpdate(); }
    virtual void ClearPreview();                        // head captions too, but not the image of the head
    void ClearRows();

    // The label stands as it is given, with its colon. An existing row is written over, any other number appends the next one.
    void SetTextRow(int row, const QString &label, const QString &text);
    void SetGraphicRow(int row, const QString &label, const QImage &picture);
    // A tag above 0 or a jump text makes the label a link.
    void AddTextRow(const QString &label, const QString &text, const QString &jumpText = {}, int tag = 0);
    void AddGraphicRow(const QString &label, const QImage &picture, const QString &jumpText = {}, int tag = 0);
    RichWriter AddTableRow(const QString &label);       // the caller fills the cell, with a table or anything else
    void AddControlRow(const QString &label, QWidget *control, const QString &jumpText = {}, int tag = 0);     // mostly another preview; takes it over
    RichWriter BeginText();                             // in place of rows: all of it is one text
    RichTable GetTable() const;                         // label, gap, text, and a column for a photo

    std::function<void(TRichView *view, int tag, const QString &jumpText)> OnJump;      // a link was clicked
    QMap<int, QString> Links;                           // what the owner wants to find again under a tag

protected:
    virtual void FillHead() {}
    void FillLater();                                   // outside of an update
    bool IsUpdating() const { return update_.has_value(); }
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    int NextRow();
    void MakeAnew(const std::function<void()> &make);
    RichWriter Row(int row, const QString &label, const QString &jumpText = {}, int tag = 0);
    void Fit();
    int labelWidth_ = 0;
    bool pending_ = false, empty_ = true, fitting_ = false;
    std::optional<LaidOutOnce> update_;
};

// The preview of one data row. The head tells what it is, of which day, whose, and how far it is signed.
class TfrmDataRowPreViewRich : public TfrmPreViewRich {
    Q_OBJECT
public:
    explicit TfrmDataRowPreViewRich(QWidget *parent = nullptr);

    void SetImage(const QIcon &image) { Head->SetImage(image); }
    void SetCaption(const QString &caption);
    void SetDataDate(DateTime date);
    void SetUseTime(bool on);
    void SetOwnedBy(const QString &initials);
    void SetPrivate(bool on);
    void SetSignState(int index);                       // of GetSignStateImageIndex; -1: none
    void LoadDataRowInfo(const Recordset &row);         // all of them but the caption, from the current row
    void ClearPreview() override;

protected:
    void FillHead() override;

private:
    QString caption_, ownedBy_;
    DateTime date_;
    int signState_ = -1;
    bool useTime_ = false, private_ = false;
};

// For a strip or a window that is lower than what stands in it.
QScrollArea *ScrollPreview(QWidget *preview);
