#include "canvas/marks/syntax_tips.h"

#include "canvas/canvas_scene.h"

// One sentence for each, with the number of its line.
void SyntaxTips::show_tips_of_syntax() const {
  QStringList tips;
  for (const LinePtr& line : tip_info_lines + err_info_lines) {
    const LineRecord* record = find_record(*line);
    if (!record) continue;
    for (const QString& tip : record->tip_info + record->err_info)
      tips += QString("%1: %2").arg(line->codelineno_with_comment()).arg(tip);
  }
  const QString text = tips.join('\n');
  scene_.main_window().message_box(tips.isEmpty() ? ui_text("No tips.", "没有提示。")
                                                  : ui_text(text, text));
}

void SyntaxTips::forget_lines() {
  tip_info_lines.clear();
  err_info_lines.clear();
}
