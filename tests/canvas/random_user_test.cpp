#include "canvas/random_user.h"

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QUndoStack>

#include "base/files.h"
#include "canvas/document/document_check.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/line_pictures.h"
#include "canvas/test_canvas.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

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
      for (const CanvasItem* item : scene.items_of(line)) shown += item->toPlainText();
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
      done += scene.undo().recorded_text() == scene.document().text() ? fault_of(scene.document())
                                                                      : "another text is recorded";
      if (!done.last().isEmpty()) QFAIL(qPrintable(done.join("; ")));
      done.removeLast();
      if (cursor) scene.edit().enter(*cursor);
      area.grab();
    }
    while (area.undo_stack.canRedo()) scene.undo().redo();
    const QString last_text = scene.document().text();
    while (area.undo_stack.canUndo()) scene.undo().undo();
    QCOMPARE(scene.document().text(), "");  // as after "clear"
    while (area.undo_stack.canRedo()) scene.undo().redo();
    QCOMPARE(scene.document().text(), last_text);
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
