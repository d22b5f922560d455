#include "canvas/search/scene_words.h"

#include "analysis/python/code_tokens.h"
#include "base/background.h"
#include "base/list_tools.h"
#include "base/source_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_names.h"
#include "canvas/drawing/long_text.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"

namespace {

// The parts of getHTTPHeader_of are get, http, header and of.
QStringList parts_of(const QString& name) {
  static const QRegularExpression part("\\p{Lu}+(?!\\p{Ll})|\\p{Lu}?[^\\p{Lu}\\d_]+");
  QStringList parts;
  for (const QRegularExpressionMatch& match : part.globalMatch(name))
    parts += match.captured().toLower();
  return parts;
}

QStringList most_used_first(const QStringList& names, const auto& uses) {
  QStringList sorted = unique_in_order(names);
  std::ranges::stable_sort(sorted, std::ranges::greater(),
                           [&uses](const QString& name) { return uses.value(name); });
  return sorted;
}

void sort_parts(const QStringList& functions, SceneNames& names) {
  static const QStringList connecting =
      QString(
          "a after all an and any as at before between by for from if in into not of off on or "
          "out over than the then to under until when while with without")
          .split(' ');
  QHash<QString, int> uses;
  for (const QString& function : functions) {
    const QStringList parts = parts_of(function);
    for (const QString& part : parts) {
      ++uses[part];
      QStringList& kind = connecting.contains(part) ? names.connect_word_list
                          : &part == &parts.first() ? names.dongci_word_list
                                                    : names.mingci_word_list;
      kind += part;
    }
  }
  for (QStringList* kind :
       {&names.dongci_word_list, &names.mingci_word_list, &names.connect_word_list})
    *kind = most_used_first(*kind, uses);
}

// How often each name stands in a file.
using NameUses = QHash<QStringView, int>;

void read_tokens(QStringView source, LexerState state, NameUses& uses,
                 QList<QStringView>* attributes = nullptr) {
  bool after_dot = false;
  for (const auto& [kind, start, end] : tokenize_line(source, state).tokens) {
    const QStringView token = source.sliced(start, end - start);
    if (kind == TokenKind::Name && !is_python_keyword(token)) ++uses[token];
    if (kind == TokenKind::Name && after_dot && attributes) *attributes += token;
    after_dot = token == u".";
  }
}

SceneNames names_in(const QString& text) {
  const CanvasDocument document(text);
  SceneNames names;
  NameUses uses;
  QList<QStringView> attributes;
  for (const LinePtr& line : document.item_line_list_as_codelineno()) {
    read_tokens(line->source(), line->lexer_state(), uses, &attributes);
    const LineNames created = names_of_line(document, *line);
    for (const ImportedName& import : created.import_creat)
      if (import.bound_name != "*") names.outside_word_list += import.bound_name;
    for (const CreatedClass& each : created.class_creat) names.class_word_list += each.name;
    for (const CreatedFunction& each : created.func_creat) names.def_word_list += each.name;
    for (const DefinedName& each : created.defind_args)
      if (each.kind == DefinedName::Kind::Var) names.var_word_list += each.name;
  }
  for (const QStringView name : unique_in_order(attributes))
    names.attr_word_list += name.toString();
  sort_parts(names.def_word_list, names);
  for (QStringList* kind : {&names.outside_word_list, &names.class_word_list, &names.attr_word_list,
                            &names.def_word_list, &names.var_word_list})
    *kind = most_used_first(*kind, uses);
  for (const auto& [name, count] : uses.asKeyValueRange())
    names.complete_counter_zuheci[name.toString()] = count;
  return names;
}

bool uses(const CodeLine& line, QStringView name) {
  const QStringView source = line.source();
  const LexerState state = line.lexer_state();
  const QList<PythonToken> tokens = code_tokens(source, state);
  QStringView before;
  for (qsizetype i = 0; i < tokens.size(); ++i) {
    const QStringView text = source.sliced(tokens[i].start, tokens[i].end - tokens[i].start);
    const bool is_use = tokens[i].kind == TokenKind::Name && before != u"def" && before != u"class";
    if (is_use && text == name && !is_argument_name(source, state, tokens, i)) return true;
    before = text;
  }
  return false;
}

}  // namespace

SceneWords::SceneWords(CanvasScene& scene) : scene_(scene) {
  pause_.setSingleShot(true);
  pause_.setInterval(1000);  // all of a long file is looked through
  pause_.callOnTimeout([this] { collect_classfied_words_of_onefile_to_complete(); });
}

void SceneWords::collect_classfied_words_of_onefile_to_complete() {
  if (is_collecting_) return;  // it looks once more at the end
  const QString& text = scene_.undo().recorded_text();
  if (text == text_) return;
  text_ = text;
  is_collecting_ = true;
  in_background(
      &scene_, [text] { return names_in(text); }, [this](const SceneNames& names) { take(names); },
      computing_threads());
}

void SceneWords::text_has_changed() {
  if (!text_.isNull()) pause_.start();
}

void SceneWords::take(const SceneNames& names) {
  is_collecting_ = false;
  if (scene_.undo().recorded_text() != text_)
    return collect_classfied_words_of_onefile_to_complete();
  static_cast<SceneNames&>(*this) = names;
  // The canvases share the names of edited lines.
  const QList<CanvasWidget*> canvases = scene_.main_window().canvas_widgets();
  scene_.main_window().shared_completion.new_add_words_to_complete.removeIf(
      [&](const QString& name) {
        return std::ranges::none_of(canvases, [&](const CanvasWidget* canvas) {
          return canvas->canvas_scene()->words().complete_counter_zuheci.contains(name);
        });
      });
}

void SceneWords::collect_names(const CodeLine& line) {
  if (scene_.kind() == CanvasKind::AiArea) return;              // most of it is no code
  if (line.text_find().size() >= LongText::least_size) return;  // data, with any number of words
  NameUses uses;
  read_tokens(line.source(), line.lexer_state(), uses);
  for (const auto& [view, count] : uses.asKeyValueRange()) {
    const QString name = view.toString();
    if (!complete_counter_zuheci.contains(name)) complete_counter_zuheci[name] = count;
    if (name.size() > 1 && !name.contains('_'))
      append_unique_value(name, scene_.main_window().shared_completion.new_add_words_to_complete);
  }
}

QStringList SceneWords::replaced_names() const {
  const CanvasCodeLineItem* item = scene_.item_in_edit();
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line || line->text_find().size() >= LongText::least_size) return {};
  const QString recorded = scene_.document().recorded_source(line);
  if (recorded == line->source()) return {};
  NameUses before;
  NameUses now;
  read_tokens(recorded, line->lexer_state(), before);
  read_tokens(line->source(), line->lexer_state(), now);
  QStringList replaced;
  for (const auto& [view, count] : before.asKeyValueRange())
    if (const QString name = view.toString();
        !now.contains(view) && complete_counter_zuheci.value(name) <= count)
      replaced += name;
  return replaced;
}

QStringList SceneWords::names_to_complete(const QString& typed, int at_most) const {
  if (typed.isEmpty()) return {};
  const QStringList replaced = replaced_names();
  using Entry = QMap<QString, int>::const_iterator;
  std::vector<Entry> found;
  for (const QString& first : {QString(typed[0].toLower()), QString(typed[0].toUpper())}) {
    for (auto name = complete_counter_zuheci.lowerBound(first);
         name != complete_counter_zuheci.cend() && name.key().startsWith(first); ++name) {
      if (name.key().size() > 1 && name.key().startsWith(typed, Qt::CaseInsensitive) &&
          name.key() != typed && !replaced.contains(name.key()))
        found.push_back(name);
    }
    if (typed[0].toLower() == typed[0].toUpper()) break;
  }
  const auto end = found.begin() + std::min<qsizetype>(std::ssize(found), at_most);
  const auto rank = [&typed](const Entry& name) {
    return std::tuple(!name.key().startsWith(typed), -name.value(), name.key());
  };
  std::ranges::partial_sort(found, end, {}, rank);
  QStringList names;
  for (const Entry& name : std::span(found.begin(), end)) names += name.key();
  return names;
}

QString SceneWords::uses_of(const CodeLine& line) const {
  if (line.kind() != CodeLine::Kind::Name || line.codelineno_with_comment() == 0) return {};
  const int uses = calculate_users_num_of_func(scene_.document(), header_name(line));
  return ui_text("Lines in this file that use it: %1", "本文件中使用它的行数：%1")
      .arg(QString::number(uses))
      .in(scene_.main_window().state.language);
}

QList<LinePtr> lines_that_use(const CanvasDocument& document, const QString& name) {
  QList<LinePtr> lines = document.item_line_list_as_codelineno();
  lines.removeIf([&name](const LinePtr& line) {
    return !line->source().contains(name) || !uses(*line, name);
  });
  return lines;
}

int calculate_users_num_of_func(const CanvasDocument& document, const QString& name) {
  return int(lines_that_use(document, name).size());
}
