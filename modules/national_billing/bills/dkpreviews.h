#pragma once
#include "controls/richtext/richpreview.h"

// How Danish bills, invoices, referrals and articles are shown in a preview strip and in their views.
// A link carries the command that it stands for, so the owner only has to execute its jump text.

enum DkPreviewKind { dpList = 1, dpView };

// What is not found leaves the preview empty.
void ShowBillPreview(TfrmPreViewRich &preview, int bill);
void ShowInvoicePreview(TfrmPreViewRich &preview, int invoice, DkPreviewKind kind);
void ShowReferralPreview(TfrmPreViewRich &preview, int referral, DkPreviewKind kind);
void ShowArticlePreview(TfrmPreViewRich &preview, const QString &articleKeyText, DkPreviewKind kind);
void ShowPaymentPreview(TfrmPreViewRich &preview, int payment);
void ShowCollectiveBillPreviewHead(TfrmPreViewRich &preview);

QString DateTimeToLongString(DateTime moment);          // with its seconds
