#include "voice/word_commands.h"

#include <QKeyEvent>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_places.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/windows/canvas_menu.h"
#include "voice/exit_commands.h"
#include "voice/fields/cursor_edits.h"
#include "voice/voice_parts.h"
#include "voice/voice_widgets.h"

namespace {

using Voice = const VoiceParts&;

bool ask_for_line(Voice voice, const UiText& hint) {
  voice.stages.change_voice_stage_and_label_show(VoiceStage::Paste);
  voice.stages.huabu_tishi(hint);
  return true;
}

// Lines and marked text

// Whether there was something to take out.
bool changes_text(Voice voice, void (LineClipboard::*take_out)()) {
  CanvasScene* scene = voice.text_scene();
  if (!scene) return false;
  scene->record_typing();
  const QString text = scene->document().text();
  (scene->clipboard().*take_out)();
  return scene->document().text() != text;
}

bool copy(Voice voice) {
  return voice.text_scene() && !voice.text_scene()->clipboard().copy_words_flag_fun().isEmpty();
}

bool cut(Voice voice) { return changes_text(voice, &LineClipboard::cut_itemss); }

// Into the line in edit. Without one the next number tells where.
bool paste(Voice voice) {
  if (!voice.text_scene()) return false;
  LinePlacer& placer = voice.text_scene()->placer();
  placer.paste_stored_item_lines();
  if (placer.items_followed.isEmpty()) return voice.text_scene()->edit().text_cursor().has_value();
  return ask_for_line(voice, ui_text("the number of the line to paste at", "标号，选择粘贴行"));
}

bool is_marked(Voice voice) {
  return voice.text_scene() && !voice.text_scene()->highlighted_text().all_ranges().isEmpty();
}

// The current one. In the AI area, where questions are dictated, else the last that is written.
LinePtr line_to_delete(const CanvasScene& scene) {
  const LinePtr line = present_line(scene.posline);
  if (can_be_edited(line)) return line;
  if (scene.kind() != CanvasKind::AiArea) return nullptr;
  const QList<LinePtr> lines = scene.document().item_line_list_as_codelineno();
  const auto last = std::find_if(lines.rbegin(), lines.rend(),
                                 [](const LinePtr& each) { return !is_blank(each->source()); });
  return last == lines.rend() ? nullptr : *last;
}

// What is marked or chosen, else a line.
bool chuli_shanchu_command_huabu(Voice voice) {
  CanvasScene* scene = voice.text_scene();
  if (!scene) return false;
  const bool has_selected = !scene->selection().selected_item_lines.isEmpty();
  const LinePtr line = line_to_delete(*scene);
  if (!is_marked(voice) && !has_selected && line) scene->selection() = {{line}};
  return changes_text(voice, &LineClipboard::delete_act);
}

// In the voice field and in a search line letters are meant, not lines of code.
bool remove(Voice voice) {
  if (!is_marked(voice) && voice.window.delete_text_between_positions()) return true;
  const bool is_code = voice.host.dictation_target.text_edit_2_type() == DictationTarget::Code;
  const bool is_marked_text = voice.text_scene() != voice.scene() && is_marked(voice);
  if (is_code || is_marked_text || !voice.intake.text_edit_2())
    return chuli_shanchu_command_huabu(voice);
  voice.stages.change_voice_stage_and_label_show(VoiceStage::DeleteLeft);
  return true;
}

bool choose_several(Voice voice) {
  if (!voice.scene()) return false;
  voice.scene()->edit().leave();  // or its line would go, too
  voice.scene()->selection().clear();
  voice.scene()->selection().in_duoxuan = true;
  voice.scene()->update();
  return true;
}

WhyNot chuli_guding_command(Voice voice) {
  CanvasScene* scene = voice.scene();
  if (!scene) return false;
  EditState& edit = scene->edit();
  edit.make_sure_posline();
  const LinePtr line = present_line(scene->posline);
  if (!can_be_edited(line)) return ui_text("Please choose code line first", "请先选择代码行");
  scene->highlighted_text().clear();
  edit.fix_cursor_info = edit.text_cursor().value_or(LineCursor{line, 0});
  if (!edit.text_cursor()) edit.enter(*edit.fix_cursor_info);
  edit.show_guding_line = true;
  scene->update();
  voice.stages.huabu_tishi(ui_text("“left”, “right”, “up” or “down”, and then a number",
                                   "向前/向后/向上/向下，然后读数字"));
  return true;
}

// The voice field

WhyNot chuli_bianji_command(Voice voice) { return voice.commit.chuli_bianji_command(); }

// False while it holds some.
bool ask_for_text_in_field(Voice voice, const UiText& hint) {
  VoiceLineEdit& field = voice.window.zimu_input_edit();
  if (!is_blank(field.toPlainText())) return false;
  if (voice.stages.voice_stage() != VoiceStage::Chinese) voice.stages.backto_daima();
  field.setFocus();
  voice.stages.huabu_tishi(hint);
  return true;
}

WhyNot chuli_charu_command(Voice voice) {
  if (ask_for_text_in_field(voice, ui_text("what to insert, and then “insert” again",
                                           "要插入的内容，然后再说“插入”")))
    return true;
  if (voice.scene()) voice.scene()->cancel_action();
  return ask_for_line(voice, ui_text("the number of the line to insert at", "标号，选择插入行"));
}

WhyNot chuli_wancheng_command(Voice voice) {
  if (voice.window.asks()) return voice.window.click_ok_button();
  if (voice.window.search_typed_text()) return true;
  SceneSearchBar* bar = voice.search_bar();
  if (!bar || voice.field()) return voice.commit.chuli_tihuan_command();
  bar->scene_on_return_pressed();
  return true;
}

// The cursor goes to the end of the text, or the words to the other line of the search bar.
bool input(Voice voice) {
  if (SceneSearchBar* bar = voice.search_bar()) return bar->switch_input_widget();
  voice.stages.backto_daima();
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target) {
    VoiceLineEdit& field = voice.window.zimu_input_edit();
    field.setFocus();
    target = &field;
  }
  target->set_cursor_position({}, true);
  return true;
}

// Steps back and forth

bool undo(Voice voice) {
  if (voice.field()) return chuli_houtui_command(voice);
  CanvasScene* scene = voice.text_scene();
  if (!scene) return false;
  scene->record_typing();
  if (!scene->canvas_widget()->undo_stack.canUndo()) return false;
  scene->undo().undo();
  return true;
}

bool chuli_jin_command(Voice voice) {
  if (voice.field()) return voice.field()->redo();
  if (!voice.scene() || voice.stages.voice_stage() != VoiceStage::Code) return false;
  return voice.scene()->navigation().jump_to_past_edit_line(0);
}

// Text

template <VoiceStage stage>
bool begin(Voice voice) {
  voice.stages.change_voice_stage_and_label_show(stage);
  return true;
}

// What is said or picked then needs a place.
template <VoiceStage stage>
bool begin_text(Voice voice) {
  return voice.intake.text_edit_2() && begin<stage>(voice);
}

bool new_line(Voice voice) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target) return false;
  // Where a picked keyword or brackets have put the cursor, only the end of the statement follows.
  const auto [line, place] = target->get_line_text_and_cursor_pos();
  const QString rest = line.sliced(place);
  const auto is_word = [](QChar letter) { return letter.isLetterOrNumber(); };
  const bool goes_on_in_brackets = place > 0 && QString("([{,").contains(line[place - 1]);
  const bool closes_brackets = QString(")]}").contains(rest.right(1)) && !goes_on_in_brackets;
  if ((rest.endsWith(':') || closes_brackets) && std::ranges::none_of(rest, is_word))
    set_cursor_end_of_line(*target);
  target->new_line();
  return true;
}

bool blank(Voice voice) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (target) target->edit_by_voice([&] { target->insertPlainText(" "); });
  return target;
}

// Of an empty line a step of indentation. At the beginning of a line of code what the key does:
// indentation goes, or the line joins that above.
bool delete_letter(Voice voice) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (!target) return false;
  QKeyEvent backspace(QEvent::KeyPress, Qt::Key_Backspace, {});
  if (target->get_text_and_cursor_pos().second == 0) {
    target->handle_key(&backspace);
    return true;
  }
  constexpr int step = 4;
  const auto [line, column] = target->get_line_text_and_cursor_pos();
  const bool is_indentation = column >= step && line.trimmed().isEmpty();
  target->edit_by_voice([&] { target->delete_cursor_left(is_indentation ? step : 1); });
  return true;
}

bool offer_words(Voice voice) {
  VoiceEditTarget* target = voice.intake.text_edit_2();
  if (target) voice.widgets.show_buquan_for_text_edit_2(*target, {}, false);
  return !voice.widgets.completion.numbered_zuheci_buquan_words().isEmpty();
}

bool show_combinations(Voice voice) {
  voice.window.show_word_list(VoiceWindow::WordList::Combinations);
  return true;
}

// Questions to the AI

// In the place of the question. What is said next takes the place of the answer.
void show_answer(VoiceLineEdit& field, const QString& answer) {
  field.edit_by_voice([&] {
    field.setPlainText(answer);
    QTextCursor all = field.textCursor();
    all.movePosition(QTextCursor::End);
    all.movePosition(QTextCursor::Start, QTextCursor::KeepAnchor);
    field.setTextCursor(all);
  });
}

// "Jixu" is to go on with what was asked before.
template <bool jixu>
bool chuli_xunwen_command(Voice voice) {
  if (ask_for_text_in_field(voice, ui_text("your question, and then “ask” or “ask on”",
                                           "您的问题，然后说“询问”或“继续”")))
    return true;
  voice.show_message(ui_text("Asking AI", "正在询问AI"), 3000);
  const QPointer<VoiceLineEdit> asked = &voice.window.zimu_input_edit();
  const QString question = asked->toPlainText();
  voice.window.chat(question, jixu, [voice, asked, question](const Result<QString>& answer) {
    if (!asked) return;  // the window is closing
    if (!answer) return voice.show_message(answer.error(), 10000);
    VoiceLineEdit& field = voice.window.zimu_input_edit();  // which may have been closed
    const QString text = field.toPlainText();
    if (text == question || is_blank(text)) return show_answer(field, *answer);
    field.add_step_back(*answer);
    voice.show_message(ui_text("The AI has answered. “step back” in the voice field shows it.",
                               "AI 已回答。在语音输入框中说“后退”即可查看。"),
                       5000);
  });
  return true;
}

// Directions. With a cursor that counts steps the next number says how many.

bool counts_steps(Voice voice) {
  return voice.field() || (voice.scene() && voice.scene()->edit().show_guding_line);
}

template <int direction>
bool go_sideways(Voice voice) {
  if (counts_steps(voice))
    return direction < 0 ? begin<VoiceStage::Forward>(voice) : begin<VoiceStage::Backward>(voice);
  if (VoiceEditTarget* target = voice.intake.text_edit_2()) {
    direction < 0 ? target->move_cursor_left() : target->move_cursor_right();
    return true;
  }
  if (!voice.scene()) return false;
  voice.scene()->first_canvas_view()->moveViewLeft_half(-direction);
  return true;
}

// Through what was found or the files, if they have numbers, else with the view.
template <int direction>
bool go_up_or_down(Voice voice) {
  if (voice.window.goto_next_folder_search_line(direction) ||
      voice.window.scroll_folder_rows(direction))
    return true;
  if (SceneSearchBar* bar = voice.search_bar()) {
    direction < 0 ? bar->go_to_previous_item() : bar->go_to_next_item();
    return true;
  }
  if (counts_steps(voice))
    return direction < 0 ? begin<VoiceStage::Up>(voice) : begin<VoiceStage::Down>(voice);
  if (!voice.scene()) return false;
  CanvasView& view = *voice.scene()->first_canvas_view();
  const int next_row = direction > 0 ? view.find_the_first_row_in_view() : 0;
  next_row ? view.moveViewDown_h(next_row) : view.moveViewUp_half(-direction);
  return true;
}

template <bool larger>
bool zoom(Voice voice) {
  if (!voice.scene() || voice.stages.voice_stage() != VoiceStage::Code) return false;
  voice.scene()->first_canvas_view()->voice_fangda(larger);
  return true;
}

// Menus

bool chuli_caidan_command(Voice voice) { return begin<VoiceStage::Menu>(voice); }

template <int number>
bool open_menu(Voice voice) {
  chuli_caidan_command(voice);
  return voice.window.open_menu(number);
}

bool chuli_biaoqian_command(Voice voice) {
  if (voice.stages.voice_stage() != VoiceStage::Menu) return false;
  voice.stages.huabu_tishi(ui_text("the number of a tab", "标签号，选择文件"));
  return true;
}

bool chuli_dianji_command(Voice voice) {
  if (voice.window.hide_caidan_sub_items()) return true;
  if (voice.stages.voice_stage() == VoiceStage::Menu) return voice.window.show_folder_menu();
  if (!voice.scene()) return false;
  voice.scene()->canvas_widget()->menu().show_context_menu();
  return true;
}

bool cancel(Voice voice) { return voice.window.click_cancel_button() || leave_fixed_cursor(voice); }

bool confirm(Voice voice) { return voice.window.click_ok_button(); }

bool code(Voice voice) { return voice.window.click_ok_button() || leave_stage(voice); }

struct Command {
  QString word;
  UiText name;
  std::function<WhyNot(Voice voice)> run;
  QString english = {};
  QString for_letters = {};
};

const QList<Command>& commands() {
  static const QList<Command> commands = {
      {"菜单", ui_text("menu", "菜单"), chuli_caidan_command},
      {"代码", ui_text("code", "代码"), code},
      {"运行", ui_text("run", "运行"), begin<VoiceStage::Run>},
      {"标签", ui_text("tabs", "标签"), chuli_biaoqian_command},
      {"语言", ui_text("language", "语言"), open_menu<98>},
      {"模式", ui_text("modes", "模式"), open_menu<97>},
      {"点击", ui_text("click", "点击"), chuli_dianji_command},
      {"添加", ui_text("add", "添加"), chuli_dianji_command},
      {"确认", ui_text("confirm", "确认"), confirm},
      {"取消", ui_text("cancel", "取消"), cancel},
      {"退出", ui_text("exit", "退出"), chuli_tuichu_command},
      {"退", ui_text("back", "退"), chuli_tui_command, "undo"},
      {"进", ui_text("forth", "进"), chuli_jin_command, "step"},
      {"撤销", ui_text("undo", "撤销"), undo},
      {"后退", ui_text("step back", "后退"), chuli_houtui_command},

      {"编辑", ui_text("edit", "编辑"), chuli_bianji_command},
      {"完成", ui_text("finish", "完成"), chuli_wancheng_command},
      {"插入", ui_text("insert", "插入"), chuli_charu_command, "paste"},
      {"输入", ui_text("input", "输入"), input},
      {"复制", ui_text("copy", "复制"), copy, "copy", "copy"},
      {"剪切", ui_text("cut", "剪切"), cut},
      {"粘贴", ui_text("paste", "粘贴"), paste, {}, "paste"},
      {"删除", ui_text("delete", "删除"), remove, "delete"},
      {"多选", ui_text("several", "多选"), choose_several, "and"},
      {"固定", ui_text("fix", "固定"), chuli_guding_command, "cursor"},

      {"换行", ui_text("new line", "换行"), new_line},
      {"空格", ui_text("blank", "空格"), blank},
      {"退格", ui_text("backspace", "退格"), delete_letter, {}, "back"},
      {"标点", ui_text("signs", "标点"), begin_text<VoiceStage::Punctuation>},
      {"常用", ui_text("common signs", "常用"), begin_text<VoiceStage::Punctuation>},
      {"备用", ui_text("keywords", "备用"), begin_text<VoiceStage::Keywords>},
      {"补全", ui_text("complete", "补全"), offer_words},
      {"组合", ui_text("combinations", "组合"), show_combinations},
      {"中文", ui_text("Chinese text", "中文"), begin_text<VoiceStage::Chinese>},
      {"询问", ui_text("ask", "询问"), chuli_xunwen_command<false>},
      {"继续", ui_text("ask on", "继续"), chuli_xunwen_command<true>},

      {"向前", ui_text("left", "向前"), go_sideways<-1>},
      {"向后", ui_text("right", "向后"), go_sideways<1>},
      {"向上", ui_text("up", "向上"), go_up_or_down<-1>},
      {"向下", ui_text("down", "向下"), go_up_or_down<1>},
      {"放大", ui_text("zoom in", "放大"), zoom<true>, "zoom in"},
      {"缩小", ui_text("zoom out", "缩小"), zoom<false>, "zoo"},
  };
  return commands;
}

QString command_with(QString Command::*word, const QString& heard) {
  if (heard.isEmpty()) return {};
  const auto command = std::ranges::find(commands(), heard, word);
  return command == commands().end() ? QString() : command->word;
}

}  // namespace

bool is_command_word(const QString& heard) {
  return !command_with(&Command::word, heard).isEmpty();
}
QString english_command(const QString& heard) { return command_with(&Command::english, heard); }
QString command_for_letters(const QString& heard) {
  return command_with(&Command::for_letters, heard);
}

UiText command_name(const QString& word) {
  return std::ranges::find(commands(), word, &Command::word)->name;
}

QStringList all_command_words() {
  QStringList words;
  for (const Command& command : commands()) words += command.word;
  return words;
}

UiText has_no_effect(const UiText& word) {
  const UiText text = ui_text("“%1” has no effect here.", "“%1”在这里不起作用。");
  return {text.english.arg(word.english), text.chinese.arg(word.chinese)};
}

void jiexi_duli_commands(const VoiceParts& voice, const QString& word) {
  const Command& command = *std::ranges::find(commands(), word, &Command::word);
  // They were for the place of the cursor.
  if (word != "组合") voice.widgets.hide_words();
  if (const WhyNot why_not = command.run(voice))
    return voice.show_message(*why_not == UiText() ? has_no_effect(command.name) : *why_not);
  if (!voice.window.shows_what_was_heard())
    voice.show_message({"Command: " + command.name.english, "命令：" + word});
}
