#include "video/generator_columns.h"

#include <QHBoxLayout>

GeneratorColumns::GeneratorColumns(Language language)
    : columns_layout(new QHBoxLayout(this)), language_(language) {}
void GeneratorColumns::set_font_color(const QColor&) {}
void GeneratorColumns::set_bg_color(const QColor&) {}
void GeneratorColumns::load_preview() {}
