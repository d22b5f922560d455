#include "browser/web_highlight_dialog.h"

WebHighlightDialog::WebHighlightDialog(Language language, const QString& config_dir,
                                       const std::function<QPoint()>& score_place, QWidget* parent)
    : QDialog(parent), language_(language), config_dir_(config_dir), score_place_(score_place) {}
