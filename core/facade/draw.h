#pragma once
#include "core/facade/remote.h"

// Drawings on body images, the registers of images and symbols, and templates.
// [drawing] = [row] and the fields after it as in drfacade.h, Name, Comment
// [images] = DataRowID, Version, ImageID, ImageName, ThumbNail
// [items] = DataRowID, Version, ImageID, SortOrder, ItemXML, DisplayStr, Comment, SymbolID
// [symbol] = SymbolID, SymbolType, Name, Active, Symbol, Description
// A template has all columns of DrawTemplate, DrawTemplateImage and DrawTemplateItem.
class IDraw {
public:
    static constexpr char remoteName[] = "IDraw";
    virtual ~IDraw() = default;
    using Sets = std::array<Recordset, 3>;      // a drawing or template, its images, their items

    virtual Sets NewDrawing(const Ticket &ticket) = 0;                                          // no rows
    virtual Sets GetDrawing(const Ticket &ticket, DataRowID row) = 0;
    virtual Sets GetDrawingVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetDrawings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;        // [drawing]
    virtual DataRowID SaveDrawing(const Ticket &ticket, const Recordset &drawing, const Recordset &images, const Recordset &items) = 0;
    virtual void SignDrawing(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetImages(const Ticket &ticket, CaseBookID caseBook) = 0;                 // ImageID, Name
    virtual Recordset GetSymbols(const Ticket &ticket) = 0;                                     // [symbol]; inactive ones too
    virtual Recordset GetImage(const Ticket &ticket, int image) = 0;                            // ImageID, Name, Image, ImageType, ImageData
    virtual Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) = 0;              // TemplateID, Name, Comment, CreatedBy, Created
    virtual Sets GetTemplate(const Ticket &ticket, int id) = 0;
    virtual Sets NewTemplate(const Ticket &ticket) = 0;                                         // no rows
    virtual void DeleteTemplate(const Ticket &ticket, int id) = 0;
    virtual int SaveTemplate(const Ticket &ticket, const Recordset &head, const Recordset &images, const Recordset &items) = 0;     // a new one
    virtual Recordset GetDrawingPreview(const Ticket &ticket, DataRowID row) = 0;               // [drawing], ImageName, ThumbNail: a row for each image
    virtual Recordset GetSymbol(const Ticket &ticket, int symbol) = 0;                          // [symbol]
    virtual Sets GetDrawingContents(const Ticket &ticket, DataRowID row) = 0;                   // without ThumbNail, SortOrder, ItemXML and SymbolID
    virtual void RenameTemplate(const Ticket &ticket, int id, const QString &name, const QString &comment) = 0;
};

using CoDraw = Remote<IDraw>;
