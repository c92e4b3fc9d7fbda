#pragma once
#include "controls/lists/rowmodel.h"
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/swedish/sil.h"

class TfrmPreViewRich;
class TZVPreViewSlide;

// Finds an aid or a provision in SIL or in one of the clinic's own registers.
class TZVAidSearch : public QWidget {
    Q_OBJECT

public:
    TZVAidSearch();

    TZVPreViewSlide *PreViewSlide;

    void LoadRegisters(bool provisions, const SilClient &sil);
    bool SelectRegister(bool isSil, int id);
    void SetRegisterEnabled(bool on) { cmbRegisterCx->setEnabled(on); }
    int GetSelectedRegisterID() const { return cmbRegisterCx->currentData().toInt(); }      // -1, -2: SIL; 0: none
    bool HasArticle() const { return rows_.Current(); }
    void Choose();                      // the focused article

signals:
    void OnArticleChosen(const TZVArticle &article);
    void FocusedArticleChanged();

private:
    void Search();
    std::vector<TZVArticle> SearchSil(const QString &text) const;
    std::vector<TZVArticle> SearchLocal(const QString &text) const;
    void ShowPreview();

    SilClient sil_;
    bool provisions_ = false;
    QLineEdit *edtSearch;
    QComboBox *cmbRegisterCx;
    QPushButton *btnSearchDrug;
    TZVTreeList *const cxTreeList = new TZVTreeList;
    RowModel<TZVArticle> rows_;
    TfrmPreViewRich *preview_;
};
