#pragma once
#include "modules/record/recordmodule.h"

struct Drawing : DataRow {
    QString name, comment;

    static constexpr auto Fields() { return std::tuple{Field{"Name", &Drawing::name}, Field{"Comment", &Drawing::comment}}; }
};

// Drawings on body images. Below a drawing stand its images and their objects.
class TZVDrawData : public RecordModule<Drawing> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDraw, mfMini | mfSettings | mfCaseBook};
    enum Below { Images, Items };
    explicit TZVDrawData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetDataRowPreview(IDataRow &row) override;
    RecordRows NewRow() override;

    // Head, name and comment of the drawing; the function fills the cell of the thumbnails.
    void FillSummary(TfrmDataRowPreViewRich &preview, const Recordset &drawing, const std::function<void(class RichWriter)> &thumbnails);
    void FillDataRowPreview(TfrmDataRowPreViewRich &preview, DataRowID id);
    void PrintDrawings(const QList<DataRowID> &ids);
    void PrintAllDrawings();

protected:
    void Preview(const Drawing &record, TfrmDataRowPreViewRich &preview) override;
};

// What printouts know of drawings: whose they are, DrawingName, DrawingComment and DrawingDate.
Recordset DrawingHeaderInfo(const TZVReportManager &manager, const Recordset &drawings);
QImage ThumbnailOf(const Recordset &image);
