#include <QClipboard>
#include <QFontDatabase>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRandomGenerator>
#include <QUndoStack>
#include <QWheelEvent>

#include "base/files.h"
#include "base/python_text.h"
#include "canvas/document/document_check.h"
#include "canvas/document/random_edits.h"
#include "canvas/editing/ai_lines.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_pictures.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/test_canvas.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

constexpr auto no_key = Qt::NoModifier;
constexpr auto shift = Qt::ShiftModifier;
constexpr auto control = Qt::ControlModifier;

struct Key {
  int key;
  Qt::KeyboardModifiers held;
};

void press(QWidget& widget, const Key& key) {
  QTest::keyClick(&widget, Qt::Key(key.key), key.held);
}
QString name_of(const Key& key) { return QKeySequence(key.key | int(key.held)).toString(); }

// Somebody who clicks anywhere and presses any key. The same seed does the same.
class RandomUser {
 public:
  RandomUser(CanvasWidget& canvas, quint32 seed)
      : canvas_(canvas), view_(*canvas.canvas_view()), random_(seed) {}

  // Gives back what was done.
  QString act() {
    switch (below(18)) {
      case 0:
        return drag();
      case 1:
        return turn_wheel();
      case 2:
        return compose();
      case 3:
        return look_elsewhere();
      case 12:
        return save();
      case 13:
        return paste_odd_blanks();
      case 14:
        return search();
      case 15:
        return speak();
      case 16:
        return take_suggestion();
      case 17:
        return compare();
      case 4:
      case 5:
        return click();
      case 6:
      case 7:
      case 8:
        return type();
      default:
        return press_key();
    }
  }

 private:
  int below(int limit) { return int(random_.bounded(limit)); }
  template <typename List>
  auto any_of(const List& list) {
    return list[below(int(std::size(list)))];
  }
  QPoint any_place() {
    return {below(view_.viewport()->width()), below(view_.viewport()->height())};
  }

  QString click() {
    const QPoint place = any_place();
    const auto held = below(8) ? no_key : below(2) ? shift : control;
    const bool is_double = below(8) == 0;
    QTest::mouseClick(view_.viewport(), Qt::LeftButton, held, place);
    if (is_double) {
      QTest::mouseDClick(view_.viewport(), Qt::LeftButton, held, place);
      QTest::mouseRelease(view_.viewport(), Qt::LeftButton, held, place);
    }
    return QString("click at %1, %2").arg(place.x()).arg(place.y());
  }

  QString drag() {
    const QPoint from = any_place();
    const QPoint to = any_place();
    const auto held = below(4) ? no_key : shift;
    QTest::mousePress(view_.viewport(), Qt::LeftButton, held, from);
    for (const QPoint& place : {(from + to) / 2, to}) {
      QMouseEvent move(QEvent::MouseMove, place, view_.viewport()->mapToGlobal(place), Qt::NoButton,
                       Qt::LeftButton, held);
      QCoreApplication::sendEvent(view_.viewport(), &move);
    }
    QTest::mouseRelease(view_.viewport(), Qt::LeftButton, held, to);
    return held ? "drag lines" : "drag over text";
  }

  QString turn_wheel() {
    const QPoint place = any_place();
    const auto held = below(4) ? no_key : control;
    QWheelEvent event(place, view_.viewport()->mapToGlobal(place), {}, {0, below(2) ? 120 : -120},
                      Qt::NoButton, held, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(view_.viewport(), &event);
    return held ? "zoom" : "scroll";
  }

  QString type() {
    static constexpr const char* codes[] = {"def f(a):", "class A:", "async def g(",
                                            "if x:",     "else:",    "x = 1",
                                            "return",    "  y",      "    ",
                                            " ",         "(",        ")",
                                            "[1, 2]",    "\"\"\"",   "'",
                                            "\\",        "#",        "d",
                                            ":",         "@cached"};
    const char* code = any_of(codes);
    QTest::keyClicks(&view_, code);
    return QString("type ") + code;
  }

  // Input methods end by themselves before anything else happens.
  QString compose() {
    QInputMethodEvent begin("ni", {});
    QCoreApplication::sendEvent(&view_, &begin);
    QInputMethodEvent end;  // perhaps without a result
    end.setCommitString(any_of(QStringList{"", "你", "é🙂", "\u00a0", "a\nb"}));
    QCoreApplication::sendEvent(&view_, &end);
    return "compose " + end.commitString();
  }

  QString speak() {
    VoiceEditTarget* target = canvas_.main_window().dictation_target.for_words();
    if (!target) return "speak to nobody";
    const int kind = below(5);
    target->edit_by_voice([&] {
      if (kind == 0) target->delete_cursor_left(1 + below(9));
      if (kind == 1) target->instead_nth_abs_before_cursor(1 + below(2), "e", "éé");
      if (kind == 2) target->insert_text_before_first_non_space_in_line(any_of(texts_));
      if (kind >= 3) target->insertPlainText(any_of(texts_));
      if (below(4) == 0) target->move_cursor_left();
    });
    return QString("speak %1").arg(kind);
  }

  // Perhaps when some of it is typed.
  QString take_suggestion() {
    static const QStringList texts{"x = 1",
                                   "\n    y\n",
                                   "):\n    return a\n\nb",
                                   "a, b)",
                                   "    if a:\n\tb\n",
                                   "'''\n  \u3000c\n'''",
                                   "\n\n",
                                   "@a\ndef f(a,\n      b):\n    pass"};
    const QString text = any_of(texts);
    CanvasCodeLineItem* item = canvas_.canvas_scene()->item_in_edit();
    const bool accepts_differences = canvas_.canvas_scene()->in_compare_content();
    if (!item || accepts_differences) return "no suggestion";
    canvas_.canvas_scene()->send_message_to_super_from_item(*item);
    canvas_.canvas_scene()->suggestion().show_completion_of_supermaven(text);
    if (below(3) == 0 && text[0] != '\n') QTest::keyClicks(&view_, text.first(1));
    const Key key = any_of(QList<Key>{{Qt::Key_Tab, no_key}, {Qt::Key_Return, control}});
    press(view_, key);
    return name_of(key) + " for the suggestion " + text;
  }

  QString look_elsewhere() {
    view_.clearFocus();
    view_.setFocus();
    return "look elsewhere";
  }

  // And perhaps has other thoughts.
  QString save() {
    const int typed = below(3);
    QTest::keyClicks(&view_, QString(typed, 'x'));
    press(view_, {Qt::Key_S, control});
    if (below(2)) return QString("type %1 letters; save").arg(typed);
    for (int i = 0; i < typed; ++i) press(view_, {Qt::Key_Backspace, no_key});
    return QString("type %1 letters; save; take them back").arg(typed);
  }

  QString paste_odd_blanks() {
    static const QStringList texts{"\u3000", "a\u00a0= 1", "\u00a0\u00a0if b:\n\u3000\u3000c\n",
                                   "'\u3000\u2029'", "'''\n\u3000\n\u3000d\n'''\n"};
    const QString text = any_of(texts);
    QGuiApplication::clipboard()->setText(text);
    press(view_, {Qt::Key_V, control});
    return "paste " + text;
  }

  // In the bar: types, walks through what is found, and replaces some of it.
  QString search() {
    SceneSearchBar& bar = canvas_.search_bar();
    bar.open_singal_scene_text_search(true);
    const QList<CommandLineEdit*> lines = bar.findChildren<CommandLineEdit*>();
    const QList<QPushButton*> buttons = bar.findChildren<QPushButton*>();
    QStringList done{"search"};
    for (int i = 0; i < 8 && bar.isVisible(); ++i) {
      if (below(3) == 0) {
        const QStringList words = split_words(canvas_.canvas_scene()->document().text());
        lines[0]->setText(words.isEmpty() ? "x" : any_of(words));
        lines[1]->setText(any_of(QStringList{"", "x", "x5", "é🙂", "\u3000"}));
        done += lines[0]->text() + " for " + lines[1]->text();
      } else if (below(2)) {
        press(*lines[0], {Qt::Key_Return, no_key});
        done += "Return";
      } else {
        QPushButton& button = *any_of(buttons);
        QTest::mouseClick(&button, Qt::LeftButton);
        done += button.text();
      }
    }
    view_.setFocus();
    return done.join(", ");
  }

  // With a text that somebody else has edited, and perhaps goes on while differences are left.
  QString compare() {
    CanvasScene& scene = *canvas_.canvas_scene();
    if (scene.kind() != CanvasKind::Code) return "no comparison";
    scene.record_typing();
    CanvasDocument other(scene.document().text());
    RandomEdits edits(other, random_.generate());
    for (int edit = 0; edit < 5; ++edit) edits.edit();
    SceneSearchBar& bar = canvas_.search_bar();
    bar.open_comparison(*decode_utf8(other.text().toUtf8()));  // without halves of characters
    QStringList done{"compare"};
    for (int i = below(8); i > 0 && scene.in_compare_content(); --i) {
      const Key key = any_of(QList<Key>{{Qt::Key_Return, no_key}, {Qt::Key_Return, control}});
      press(*bar.findChild<CommandLineEdit*>(), key);
      done += name_of(key);
    }
    if (below(8) == 0) bar.differences().accept_all();
    view_.setFocus();
    return done.join(", ");
  }

  QString press_key() {
    static constexpr Key edits[] = {
        {Qt::Key_Return, no_key},    {Qt::Key_Return, no_key},    {Qt::Key_Enter, no_key},
        {Qt::Key_Backspace, no_key}, {Qt::Key_Backspace, no_key}, {Qt::Key_Backspace, control},
        {Qt::Key_Delete, no_key},    {Qt::Key_Delete, no_key},    {Qt::Key_Delete, control},
        {Qt::Key_Tab, no_key},       {Qt::Key_Backtab, shift},    {Qt::Key_Escape, no_key},
        {Qt::Key_X, control},        {Qt::Key_C, control},        {Qt::Key_V, control},
        {Qt::Key_Delete, shift},     {Qt::Key_Insert, shift},     {Qt::Key_V, control},
        {Qt::Key_Z, control},        {Qt::Key_Z, control},        {Qt::Key_Z, control | shift}};
    static constexpr int moves[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up,     Qt::Key_Down,
                                    Qt::Key_Home, Qt::Key_End,   Qt::Key_PageUp, Qt::Key_PageDown};
    static constexpr Qt::KeyboardModifiers held[] = {no_key, no_key, shift, control,
                                                     control | shift};
    const Key key = below(2) ? any_of(edits) : Key{any_of(moves), any_of(held)};
    press(view_, key);
    return name_of(key);
  }

  CanvasWidget& canvas_;
  CanvasView& view_;
  QRandomGenerator random_;
  const QStringList texts_{"word", " ", "def f(a):", "", "你", "a\nb", "(["};
};

void show_pictures(CanvasScene& scene) {
  const QString word = "self";
  for (const LinePtr& line : scene.document().item_line_list_as_codelineno()) {
    const QString text = line->text_find().toString();
    if (const qsizetype at = find_name(text, word); at >= 0) {
      PicturePlaces pictures;
      pictures.emplace(at, new CanvasPixmapItem("", word, QPixmap(9, 30)));
      scene.line_items().set_items(line, items_with_pictures(text, std::move(pictures)));
      scene.changed_add_item(line);
    }
  }
  scene.changed_layer_lists_check_subitems_and_boundary();
}

// A file that somebody works on. The steps of the user stand in `done`.
struct UsedFile {
  UsedFile(const QString& path, const QString& text) : path_(path) {
    canvas.scene().saving().take_file(path, text);
    canvas.scene().create_canvas_scene_content_from_py(text);
    canvas.scene().document().set_name({});  // as in the document that is compared
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    canvas.view().setFocus();
  }

  // Of the file, the houses or the items; the text alone can't tell.
  QString fault() {
    CanvasScene& scene = canvas.scene();
    if (const Result<> written = scene.saving().finish_writing(); !written)
      return written.error().english;
    const QString text = scene.document().text();
    if (*read_file(path_) != text.toUtf8()) return "the file has another text";
    if (scene.undo().recorded_text() != text) return "another text is recorded";
    if (!text.isValidUtf16()) return "half of a character is left";
    for (const LinePtr& line : scene.document().get_all_item_lines_from_canvas_scene(true)) {
      if (!LineItems::has_items(*line)) continue;
      QString shown;
      for (const CanvasItem* item : scene.items_of(line)) shown += item->toPlainText(false);
      if (shown != line->text_find()) return "an item shows " + shown;
    }
    return fault_of(scene.document());
  }

  bool change_from_outside(quint32 seed) {
    done += "another program changes the file";
    CanvasScene& scene = canvas.scene();
    scene.record_typing();
    if (!scene.saving().finish_writing()) return false;
    CanvasDocument document(scene.document().text());
    RandomEdits edits(document, seed);
    for (int edit = 0; edit < 5; ++edit) edits.edit();
    QRandomGenerator habits(seed);  // of the other editor
    QByteArray content = variants(document.text().toUtf8())[habits.bounded(5)].content;
    if (habits.bounded(3) == 0) content.prepend("\xef\xbb\xbf");
    const QString text = *decode_utf8(content);  // without halves of characters
    if (!write_file(path_, content)) return false;
    return QTest::qWaitFor([&] {
      scene.saving().look();
      return scene.document().text() == text;
    });
  }

  // False when something went wrong.
  bool use(quint32 seed, int steps) {
    CanvasScene& scene = canvas.scene();
    RandomUser user(canvas.widget, seed);
    int recorded = 0;
    for (int step = 0; step < steps; ++step) {
      const bool was_in_edit = scene.edit().text_cursor().has_value();
      done += user.act();
      static const QRegularExpression ends_edit("^(click|drag|search|compare)");
      if (was_in_edit && !done.last().contains(ends_edit) && !scene.edit().text_cursor()) {
        done += "then the cursor is lost";
        return false;
      }
      if (step % 15 == 14 && !change_from_outside(seed + step)) return false;
      const bool looks_anyway = step % 4 == 0;  // the text can change without a step
      if (canvas.widget.undo_stack.index() == recorded && !looks_anyway) continue;
      const auto cursor = scene.edit().text_cursor();
      scene.edit().leave();
      done += fault();
      if (!done.last().isEmpty()) return false;
      done.removeLast();
      if (cursor) scene.edit().enter(*cursor);
      recorded = canvas.widget.undo_stack.index();
    }
    scene.edit().leave();
    return true;
  }

  TestCanvas canvas;
  QStringList done;

 private:
  QString path_;
};

}  // namespace

class RandomUserTest : public QObject {
  Q_OBJECT

 private slots:
  void nothing_is_lost_whatever_the_user_does() {
    const bool takes_time = qEnvironmentVariableIsSet("DROMBLE_PYTHON_FILES");
    constexpr int largest_file = 40000;
    QStringList files = python_files();
    files.removeIf([](const QString& path) { return QFileInfo(path).size() > largest_file; });
    if (!takes_time) files = files.first(5);
    const QTemporaryDir folder;
    const QString copy = folder.filePath("copy.py");
    for (int i = 0; i < files.size(); ++i) {
      const Result<QString> content = PyFileStore(files[i], {}).read();
      if (!content) continue;  // it is no UTF-8
      const QByteArray bytes = variants(content->toUtf8())[i % 5].content;
      QVERIFY(write_file(copy, bytes));
      const QString text = *PyFileStore(copy, {}).read();
      UsedFile file(copy, text);
      CanvasScene& scene = file.canvas.scene();
      if (i % 2) show_pictures(scene);
      const quint32 seed = i + qEnvironmentVariableIntValue("SEED");
      if (!file.use(seed, takes_time ? 400 : 120))
        QFAIL(qPrintable(files[i] + ": " + file.done.join("; ")));

      const QUndoStack& undo_stack = file.canvas.widget.undo_stack;
      while (undo_stack.canRedo()) scene.undo().redo();
      const QString last_text = scene.document().text();
      while (undo_stack.canUndo()) scene.undo().undo();
      QCOMPARE(scene.document().text(), text);
      QCOMPARE(file.fault(), "");
      while (undo_stack.canRedo()) scene.undo().redo();
      QCOMPARE(scene.document().text(), last_text);
      QCOMPARE(file.fault(), "");
    }
  }

  void talks_with_an_ai_are_read_rightly_whatever_the_user_does() {
    TestCanvas canvas;
    CanvasWidget area(canvas.host(), CanvasKind::AiArea);
    area.show();
    QVERIFY(QTest::qWaitForWindowActive(&area));
    area.canvas_view()->setFocus();
    CanvasScene& scene = *area.canvas_scene();
    const quint32 seed = qEnvironmentVariableIntValue("SEED");
    RandomUser user(area, seed);
    QRandomGenerator random(seed);
    const QStringList texts{"Ai answer:", "```python\ndef f(\n```\nso\n", "```", "why\n\n\nnot",
                            ""};
    QStringList done;
    for (int step = 0; step < 600; ++step) {
      const int kind = random.bounded(40);
      if (kind == 0) {
        clear_all_ai_lines(scene);
        done = {"clear"};
      } else if (kind < 6) {
        const QString text = texts[random.bounded(int(texts.size()))];
        add_lines_for_ai_scene(scene, text);
        done += "add " + text;
      } else {
        done += user.act();
      }
      const auto cursor = scene.edit().text_cursor();
      scene.edit().leave();
      done += fault_of(scene.document());
      if (!done.last().isEmpty()) QFAIL(qPrintable(done.join("; ")));
      done.removeLast();
      if (cursor) scene.edit().enter(*cursor);
      area.grab();
    }
    QCOMPARE(area.undo_stack.count(), 0);
  }

  void keys_work_as_in_a_plain_text_editor_data() {
    QTest::addColumn<CanvasKind>("kind");
    QTest::newRow("code") << CanvasKind::Code;
    QTest::newRow("AI area") << CanvasKind::AiArea;
  }

  // Where nothing is indented and no line is a header, both mean the same.
  void keys_work_as_in_a_plain_text_editor() {
    QFETCH(CanvasKind, kind);
    static constexpr Key keys[] = {
        {Qt::Key_Return, no_key}, {Qt::Key_Return, no_key},     {Qt::Key_Backspace, no_key},
        {Qt::Key_Delete, no_key}, {Qt::Key_Backspace, control}, {Qt::Key_Delete, control},
        {Qt::Key_Left, no_key},   {Qt::Key_Right, no_key},      {Qt::Key_Left, control},
        {Qt::Key_Up, no_key},     {Qt::Key_Up, no_key},         {Qt::Key_Right, control},
        {Qt::Key_Down, no_key},   {Qt::Key_Down, no_key},       {Qt::Key_Home, control},
        {Qt::Key_Home, no_key},   {Qt::Key_End, no_key},        {Qt::Key_End, control},
        {Qt::Key_A, no_key},      {Qt::Key_Comma, no_key},      {Qt::Key_V, control}};
    const QStringList pasted{"p", "q\nr", "s\n", "\n"};
    const QStringList spoken{"word", "and", "."};
    const QString text = "first\nsecond,line\n\nfourth\nx";
    QPlainTextEdit editor(text);
    editor.setLineWrapMode(QPlainTextEdit::NoWrap);
    editor.setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    editor.show();
    TestCanvas canvas(text, kind);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    canvas.view().setFocus();
    CanvasScene& scene = canvas.scene();
    scene.edit().enter({canvas.line(1), 0});

    QRandomGenerator random(qEnvironmentVariableIntValue("SEED"));
    QStringList done;
    for (int step = 0; step < 2000; ++step) {
      const Key key = keys[random.bounded(int(std::size(keys)))];
      QGuiApplication::clipboard()->setText(pasted[random.bounded(int(pasted.size()))]);
      if (random.bounded(5)) {
        press(canvas.view(), key);
        press(editor, key);
        done += name_of(key);
      } else {
        const QString word = spoken[random.bounded(int(spoken.size()))];
        const QString old_text = scene.document().text();
        VoiceEditTarget& target = *canvas.host().dictation_target.for_words();
        target.edit_by_voice([&] { target.insertPlainText(word); });
        QTextCursor place = editor.textCursor();
        place.insertText(word);
        place.setPosition(place.position());  // or the next Up would know the old column
        editor.setTextCursor(place);
        done += "say " + word;
        if (kind == CanvasKind::Code && random.bounded(2)) {
          const auto cursor = scene.edit().text_cursor();
          press(canvas.view(), {Qt::Key_Z, control});
          QCOMPARE(scene.document().text(), old_text);
          press(canvas.view(), {Qt::Key_Z, control | shift});
          scene.edit().enter(*cursor);
        }
      }
      const auto cursor = scene.edit().text_cursor();
      QVERIFY(cursor);
      QString now = scene.document().text();
      if (now.endsWith('\n')) now.chop(1);  // an empty last line has an end of its own
      const int number = std::max(cursor->line->codelineno_with_comment(), 1);
      const QTextCursor expected = editor.textCursor();
      const bool is_same = now == editor.toPlainText() && number == expected.blockNumber() + 1 &&
                           cursor->index == expected.positionInBlock();
      QVERIFY2(is_same, qPrintable(done.mid(done.size() - 10).join(", ") + " in\n" + now));
    }
  }
};

const AddTest<RandomUserTest> add("random_user_test");
#include "random_user_test.moc"
