#include "canvas/completion/word_completion.h"

#include <QLineEdit>

#include "canvas/items/code_line_item.h"
#include "canvas/listening_canvas.h"
#include "canvas/typing.h"

namespace {

class NamesCanvas : public ListeningCanvas {
 public:
  explicit NamesCanvas(const QString& text = "x\n") : ListeningCanvas(text) {
    show(*this);
    scene().words().complete_counter_zuheci = {
        {"name_of_port", 2}, {"name_on_chart", 3}, {"Name_plate", 2}, {"tide_table", 9}};
  }

  // A line gets this text, with the text cursor at "|", and words are offered there.
  CanvasCodeLineItem& offer_at(const QString& text, const QStringList& given = {},
                               bool no_del = false, int number = 1) {
    const LinePtr line = this->line(number);
    scene().document().set_text(line, QString(text).remove('|'));
    scene().changed_layer_lists_check_subitems_and_boundary();
    scene().edit().enter({line, int(text.indexOf('|'))});
    words.show_buquan_for_text_edit_2(*scene().item_in_edit(), given, no_del);
    return *scene().item_in_edit();
  }

  WordCompletion words{host()};
};

}  // namespace

class WordCompletionTest : public QObject {
  Q_OBJECT
 private slots:
  void words_are_offered_for_what_is_typed() {
    const QStringList names{"name_on_chart", "name_of_port", "Name_plate"};
    const QStringList letters = QString("a b c d e f g h i j k l").split(' ');
    const struct {
      QString typed;
      QStringList offered;
      QStringList given = {};
      bool no_del = false;
    } cases[] = {{"x = na|", names},
                 {"self.Na|", {"Name_plate", "name_on_chart", "name_of_port"}},
                 {"na |", names},
                 {"name_of_port|", {}},
                 {"na(|", {}},
                 {"na|",
                  {"nail", "name_of_port", "name_on_chart", "Name_plate"},
                  {"nail", "na", "name_of_port"}},
                 {"na|", {"na", "return "}, {"na", "return "}, true},
                 {"q|", letters.first(10), letters},
                 {"|", letters, letters, true}};
    NamesCanvas canvas;
    for (const auto& [typed, offered, given, no_del] : cases) {
      canvas.offer_at(typed, given, no_del);
      QCOMPARE(canvas.words.numbered_zuheci_buquan_words(), offered);
      QCOMPARE(canvas.has_popup(), !offered.isEmpty());
    }
    QCOMPARE(canvas.words.zuheci_buquan_text().split('\n').mid(7),
             QStringList({"98.   h", "i", "j", "k", "l"}));
  }

  void a_picked_word_takes_the_place_of_what_is_typed() {
    NamesCanvas canvas;
    for (const bool by_voice : {false, true}) {
      canvas.offer_at("x = na| + 1");
      if (by_voice)
        QVERIFY(canvas.words.pick_number(92));
      else
        QTest::mouseClick(canvas.buttons()[1], Qt::LeftButton);
      QTest::keyClicks(QApplication::focusWidget(), ".b");
      QCOMPARE(canvas.scene().document().text(), "x = name_of_port.b + 1\n");
      QVERIFY(!canvas.has_popup());
      QVERIFY(!canvas.words.pick_number(92));
    }
    canvas.offer_at("q|", QString("a b c d e f g h i j").split(' '));
    QVERIFY(!canvas.words.pick_number(90));
    QVERIFY(!canvas.words.pick_number(99));
  }

  void the_first_word_is_taken_only_for_the_letters_it_was_offered_for() {
    const struct {
      const char* offered;
      const char* keys;  // typed since
      const char* text;
      bool no_del = false;
    } cases[] = {{"x = na|", "", "x = name_on_chart"},
                 {"x = na|", "m", "x = nam"},
                 {"x = na|", " ", "x = na "},
                 {"x = nay|", "", "x = nay"},
                 {"x |", "", "x ", true}};
    for (const auto& [offered, keys, text, no_del] : cases) {
      NamesCanvas canvas;
      const CanvasCodeLineItem& item = canvas.offer_at(offered, {"name_on_chart"}, no_del);
      QTest::keyClicks(&canvas.view(), keys);
      QCOMPARE(canvas.words.take_first_word(item), QString(text).endsWith("chart"));
      QCOMPARE(canvas.line(1)->text_find().toString(), text);
    }
  }

  void they_stand_in_the_view_and_never_over_the_line() {
    NamesCanvas canvas(QString("x\n").repeated(18));
    const QString long_name = QString("name_").repeated(100);
    const QStringList words = QString("a b c d e f g h i j").split(' ');
    for (const int height : {600, 300, 120}) {
      canvas.widget.resize(500, height);
      for (int number = 1; number <= 18; ++number) {
        const QRect line =
            canvas.offer_at("self.na|", words + QStringList{long_name}, false, number)
                .cursor_rect_on_screen();
        const QRect view = NamesCanvas::room_of(*canvas.view().viewport());
        QCOMPARE(canvas.has_popup(), view.intersects(line));
        if (!canvas.has_popup()) continue;
        const QRect popup = NamesCanvas::room_of(*canvas.popup());
        QVERIFY(view.contains(popup));
        QVERIFY(popup.top() > line.bottom() || popup.bottom() < line.top());
      }
    }
  }

  void they_go_when_the_text_or_the_user_is_elsewhere() {
    NamesCanvas canvas;
    auto* other = new QLineEdit(&canvas.widget);
    other->show();
    QWidget window;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"resize", [&] { canvas.widget.resize(700, 500); }},
        {"move", [&] { canvas.widget.move(20, 20); }},
        {"keyboard", [&] { other->setFocus(); }},
        {"scrolling over them",
         [&] {
           const QPointF place(9, 9);
           QWheelEvent event(place, canvas.popup()->mapToGlobal(place), {}, {0, -120}, {}, {},
                             Qt::NoScrollPhase, false);
           QCoreApplication::sendEvent(canvas.popup(), &event);
         }},
        {"hidden view", [&] { canvas.view().hide(); }},
        {"no line any more", [&] { canvas.scene().create_canvas_scene_content_from_py("x\n"); }},
        {"other window",
         [&] {
           window.show();
           QVERIFY(QTest::qWaitForWindowActive(&window));
         }},
        {"still other window", [&] { canvas.offer_at("na|"); }}};
    for (const auto& [name, happens] : cases) {
      if (canvas.widget.isActiveWindow()) {
        canvas.view().show();
        canvas.view().setFocus();
        canvas.offer_at("na|");
        QVERIFY2(canvas.has_popup(), name);
      }
      const QSignalSpy offered(&canvas.words, &WordCompletion::words_offered);
      happens();
      QTRY_VERIFY2(!canvas.has_popup(), name);
      QVERIFY2(canvas.words.numbered_zuheci_buquan_words().isEmpty(), name);
    }
  }
};

const AddTest<WordCompletionTest> add("word_completion_test");
#include "word_completion_test.moc"
