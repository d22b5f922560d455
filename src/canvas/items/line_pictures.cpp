#include "canvas/items/line_pictures.h"

#include "analysis/python/python_lexer.h"
#include "base/source_text.h"
#include "base/text_difference.h"
#include "canvas/items/code_line_item.h"

namespace {

QString text_of(const std::vector<CanvasItemPtr>& items) {
  QString text;
  for (const CanvasItemPtr& item : items) text += item->toPlainText();
  return text;
}

}  // namespace

bool is_picture_name(const QString& name) {
  const QList<PythonToken> whole{{TokenKind::Name, 0, int(name.size())}};
  return tokenize_line(name, {}).tokens == whole && !is_python_keyword(name);
}

bool continues_name(QChar character) {
  return character.isLetterOrNumber() || character.isMark() || character.isSurrogate() ||
         character == u'_';
}

qsizetype find_name(QStringView text, QStringView name, qsizetype from) {
  for (qsizetype at = text.indexOf(name, from); at >= 0; at = text.indexOf(name, at + 1)) {
    const qsizetype end = at + name.size();
    if ((at == 0 || !continues_name(text[at - 1])) &&
        (end == text.size() || !continues_name(text[end])))
      return at;
  }
  return -1;
}

std::vector<CanvasItemPtr> items_for_text(const QString& text,
                                          std::vector<CanvasItemPtr> old_items) {
  const QString old_text = text_of(old_items);
  if (old_text == text && !old_items.empty()) return old_items;
  // Pictures in what the change left alone at both ends keep their places.
  const auto [head, old_end, new_end] = difference_of(old_text, text);

  PicturePlaces pictures;
  qsizetype from = 0;
  for (auto& [start, picture] : take_pictures(old_items)) {
    const QString name = picture->toPlainText();
    const bool is_in_tail = start >= old_end;
    qsizetype at = is_in_tail ? start + text.size() - old_text.size() : start;
    if (!is_in_tail && start + name.size() > head) {
      at = find_name(text, name, std::max(from, head - name.size() + 1));
      if (at >= new_end) continue;
    }
    if (at < from) continue;
    from = at + name.size();
    pictures.emplace(at, std::move(picture));
  }
  return items_with_pictures(text, std::move(pictures), std::move(old_items));
}

PicturePlaces take_pictures(std::vector<CanvasItemPtr>& items) {
  PicturePlaces pictures;
  std::vector<CanvasItemPtr> code;
  qsizetype start = 0;
  for (CanvasItemPtr& item : items) {
    const qsizetype end = start + item->toPlainText().size();
    if (item->item_type == CanvasItem::Picture)
      pictures.emplace(start, std::move(item));
    else
      code.push_back(std::move(item));
    start = end;
  }
  items = std::move(code);
  return pictures;
}

std::vector<CanvasItemPtr> items_with_pictures(const QString& text, PicturePlaces pictures,
                                               std::vector<CanvasItemPtr> old_code) {
  std::vector<CanvasItemPtr> items;
  auto old = old_code.begin();
  const auto add_code = [&](qsizetype start, qsizetype end) {
    const QString piece = text.sliced(start, end - start);
    if (old == old_code.end()) {
      items.emplace_back(new CanvasCodeLineItem(piece));
      return;
    }
    CanvasItemPtr& item = items.emplace_back(std::move(*old++));
    if (item->toPlainText() == piece) return;
    item->line_belongto.reset();  // nobody has typed this
    static_cast<CanvasCodeLineItem&>(*item).setPlainText(piece);
  };
  qsizetype end = 0;
  for (auto& [start, picture] : pictures) {
    const QString name = picture->toPlainText();
    if (start < end || find_name(text, name, start) != start) continue;
    add_code(end, start);
    end = start + name.size();
    items.push_back(std::move(picture));
  }
  add_code(end, text.size());
  return items;
}
