#include "core/base/files.h"
#include "core/base/guarded.h"
#include "modules/prescriptions/danish/drugdb.h"
#include <freexl.h>

namespace {
// One row of a sheet. Its columns count from 1, as the user sees them.
struct SheetRow {
    Q_DECLARE_TR_FUNCTIONS(QVRDummy)

public:
    QStringList cells;

    const QString &Text(int column) const
    {
        static const QString none;
        return column <= cells.size() ? cells[column - 1] : none;
    }
    // A strength or a price that is no number must not pass for 0.
    double Number(int column) const
    {
        const QString text = Text(column).trimmed();
        bool isNumber = true;
        const double number = text.isEmpty() ? 0 : QString(text).replace(',', '.').toDouble(&isNumber);
        if (!isNumber || !(std::abs(number) <= std::numeric_limits<int>::max()))
            throw ConvertError(tr("\"%1\" in column %2 of drug %3 cannot be read.").arg(text, QString::number(column), Text(1)));
        return number;
    }
    float Float(int column) const { return float(Number(column)); }
    int Int(int column) const { return int(std::lround(Number(column))); }
    bool Bool(int column) const
    {
        const QString text = Text(column).trimmed().toLower();
        return text == "true" || (text != "false" && Number(column) != 0);
    }
};
using Sheet = std::vector<SheetRow>;

qvr::Drug DrugIn(const SheetRow &r)
{
    return {.QVRDrugId = r.Text(1), .TradeName = r.Text(2), .CompanyName = r.Text(3), .AtcCode = r.Text(4), .StrengthNumeric = r.Float(5),
            .StrengthUnit = r.Text(6), .StrengthText = r.Text(7), .Substitution = r.Bool(8), .FormTextShort = r.Text(10), .FormText = r.Text(11),
            .Narcotic = r.Bool(12), .WarningTraffic = r.Bool(13), .WarningLactation = r.Bool(14), .WarningPregnancy = r.Bool(15),
            .Interaction = r.Bool(16), .PrescNotNeeded = r.Bool(18), .DosDispensable = r.Bool(19), .EuroMedic = r.Bool(17), .BenefitClause = r.Bool(20)};
}

qvr::Article ArticleIn(const SheetRow &r)
{
    return {r.Text(1), r.Int(2), r.Float(6), r.Text(7), r.Text(8), r.Text(9), r.Text(10), r.Float(11), r.Float(12), r.Float(13), r.Float(14)};
}

class QVRDummy : public qvrWebSoap {
    Q_DECLARE_TR_FUNCTIONS(QVRDummy)

public:
    explicit QVRDummy(QString fileName)
    {
        if (!QFileInfo(fileName).isFile())
            fileName = FindFile(QCoreApplication::applicationDirPath() + '/', "QVR.xls");
        if (QFileInfo(fileName).isFile())
            Load(fileName);
    }

    std::optional<qvr::QVRVersion> getQVRVersion() override
    {
        if (!hasWorkbook_)
            return qvr::QVRVersion{"0.1", "0.2", "LMS016", "0.3", "0.4"};
        const Sheet &sheet = Named("Version");
        const auto text = [&](size_t row) { return row < sheet.size() ? sheet[row].Text(2) : QString(); };
        return qvr::QVRVersion{text(0), text(1), text(2), text(3), text(4)};
    }

    // The last character of a name or code is the "%" that a service would want.
    QList<qvr::Drug> getDrugsByTradeName(const QString &name) override { return Find("Drugs", 2, name.left(name.size() - 1), DrugIn); }
    QList<qvr::Drug> getDrugsByAtcCode(const QString &code) override { return Find("Drugs", 4, code.left(code.size() - 1), DrugIn); }
    std::optional<qvr::Drug> getDrugByDrugId(const QString &id) override
    {
        const QList<qvr::Drug> found = Find("Drugs", 1, id, DrugIn, true);
        return found.isEmpty() ? std::nullopt : std::optional(found[0]);
    }
    QList<qvr::Drug> getDrugsByDrugIdList(const QStringList &ids) override
    {
        QList<qvr::Drug> drugs;
        for (const QString &id : ids)
            drugs << Find("Drugs", 1, id, DrugIn);
        return drugs;
    }
    QList<qvr::Article> getArticlesByTradeName(const QString &name) override { return Find("Articles", 3, name.left(name.size() - 1), ArticleIn); }
    QList<qvr::Article> getArticlesByAtcCode(const QString &code) override { return Find("Articles", 5, code.left(code.size() - 1), ArticleIn); }
    QList<qvr::Article> getArticlesByQVRDrugID(const QString &id) override { return Find("Articles", 1, id, ArticleIn); }
    QList<qvr::DosagePattern> getDosagePattern(const QString &id) override
    {
        return Find("DosagePatterns", 1, id, +[](const SheetRow &row) { return qvr::DosagePattern{row.Int(2), row.Text(3)}; }, true);
    }
    QList<qvr::IndicationPattern> getIndicationPattern(const QString &id) override
    {
        return Find("IndicationPatterns", 1, id, +[](const SheetRow &row) { return qvr::IndicationPattern{row.Int(2), row.Text(3)}; }, true);
    }

    // It comes for every drug, so it says in each section that it is about none of them.
    QList<qvr::FassText> getFassTextsByDrugId(const QString &) override
    {
        QString html = "<!DOCTYPE html><html><head><meta charset='utf-8'><title>Penprov</title></head><body><h1>Penprov: eksempel på en produkttekst</h1>";
        for (const auto &[anchor, heading] : {std::pair("indications", "Indikationer"), {"dosage", "Dosering"}, {"contraindications", "Kontraindikationer"},
                                              {"interactions", "Interaktioner"}, {"pregnancy", "Graviditet"}, {"breastfeeding", "Amning"},
                                              {"traffic", "Trafik"}, {"effects", "Bivirkninger"}, {"overdose", "Overdosering"}})
            html += QString("<h2 id='%1'>%2</h2><p>Dette er en eksempeltekst om et opdigtet lægemiddel. Den handler ikke om det valgte lægemiddel "
                            "og må ikke bruges ved behandling.</p>").arg(anchor, heading);
        return {{"25", "Penprov", "Provfarma A/S", "Filmdragerad teblett", "J01CE02", "Fenoximetylpenicillin (kaliumsalt)", true, html + "</body></html>"}};
    }

private:
    void Load(const QString &fileName)
    {
        const void *book = nullptr;
        const auto close = qScopeGuard([&] { freexl_close(book); });
        const auto need = [&](int result) {
            if (result != FREEXL_OK)
                throw Error(tr("The workbook %1 cannot be read (error %2).").arg(fileName, QString::number(result)));
        };
        need(freexl_open(QFile::encodeName(fileName).constData(), &book));
        unsigned sheets = 0;
        need(freexl_get_info(book, FREEXL_BIFF_SHEET_COUNT, &sheets));
        const QString point = QLocale().decimalPoint();
        for (unsigned short index = 0; index < sheets; ++index) {
            const char *name = nullptr;
            unsigned rows = 0;
            unsigned short columns = 0;
            need(freexl_get_worksheet_name(book, index, &name));
            need(freexl_select_active_worksheet(book, index));
            need(freexl_worksheet_dimensions(book, &rows, &columns));
            if (rows > mostRows)        // a damaged one claims millions
                need(FREEXL_CRAFTED_FILE);
            Sheet &sheet = sheets_[QString(name).toLower()];
            sheet.resize(rows);
            for (unsigned row = 0; row < rows; ++row) {
                for (unsigned short column = 0; column < std::min<int>(columns, lastColumn); ++column) {
                    FreeXL_CellValue cell;
                    need(freexl_get_cell_value(book, row, column, &cell));
                    sheet[row].cells << (cell.type == FREEXL_CELL_NULL     ? QString()
                                         : cell.type == FREEXL_CELL_INT    ? QString::number(cell.value.int_value)
                                         : cell.type == FREEXL_CELL_DOUBLE ? QString::number(cell.value.double_value, 'g', 15).replace('.', point)
                                                                           : QString(cell.value.text_value));
                }
                if (columns)
                    sheet[row].cells[0] = sheet[row].cells[0].trimmed();
            }
        }
        hasWorkbook_ = true;
    }

    const Sheet &Named(const QString &name) const
    {
        const auto sheet = sheets_.find(name.toLower());
        if (sheet == sheets_.end())
            throw Error(tr("The workbook is incomplete.") + "\r\n" + tr("Could not find worksheet ") + name);
        return sheet->second;
    }

    template<class T> QList<T> Find(const char *sheetName, int column, const QString &key, T (*read)(const SheetRow &), bool whole = false) const
    {
        QList<T> found;
        guarded(nullptr, [&] {
            if (!hasWorkbook_)
                return;
            const Sheet &sheet = Named(sheetName);
            std::vector<const SheetRow *> rows;
            const auto isOwn = [&](const SheetRow *row) { return column == 1 && row->Text(1).size() == key.size(); };
            for (size_t i = 1; i < sheet.size() && !sheet[i].Text(1).isEmpty(); ++i)
                if (sheet[i].Text(column).startsWith(key, Qt::CaseInsensitive) && (!whole || isOwn(&sheet[i])))
                    rows.push_back(&sheet[i]);
            if (rows.size() > mostFound) {
                std::ranges::stable_partition(rows, isOwn);         // the longer ids must not crowd out the one that was asked for
                rows.resize(mostFound);
            }
            QList<T> all;
            std::ranges::transform(rows, std::back_inserter(all), [&](const SheetRow *row) { return read(*row); });
            found = all;
        });
        return found;
    }

    static constexpr size_t mostFound = 300;
    static constexpr int lastColumn = 20;
    static constexpr unsigned mostRows = 65536;         // of this kind of workbook
    std::map<QString, Sheet> sheets_;
    bool hasWorkbook_ = false;
};
}

DrugDatabase MakeQVRDummy(const QString &fileName)
{
    return std::make_shared<QVRDummy>(fileName);
}
