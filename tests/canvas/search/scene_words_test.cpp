#include <QToolTip>

#include "canvas/typing.h"
#include "test_registry.h"

class SceneWordsTest : public QObject {
  Q_OBJECT
 private slots:
  void names_are_sorted_by_their_kinds() {
    TestCanvas canvas(
        "import os.path, numpy as np\n"
        "from re import *\n"
        "class Wave:\n"
        "    def getHTTPHeader_of(self):\n"
        "        self.height, low_tide = np.zeros(2), low_tide  # self.comment\n"
        "def read_file(path): return np.sum(os.path)\n"
        "def read_all(): 'np.string'\n");
    CanvasScene& scene = canvas.scene();
    scene.words().collect_classfied_words_of_onefile_to_complete();
    QTRY_COMPARE(scene.words().outside_word_list, QStringList({"np", "os"}));
    QCOMPARE(scene.words().class_word_list, QStringList("Wave"));
    QCOMPARE(scene.words().attr_word_list, QStringList({"path", "height", "zeros", "sum"}));
    QCOMPARE(scene.words().def_word_list,
             QStringList({"getHTTPHeader_of", "read_file", "read_all"}));
    QCOMPARE(scene.words().var_word_list, QStringList("low_tide"));
    QCOMPARE(scene.words().dongci_word_list, QStringList({"read", "get"}));
    QCOMPARE(scene.words().mingci_word_list, QStringList({"http", "header", "file"}));
    QCOMPARE(scene.words().connect_word_list, QStringList({"of", "all"}));
    QCOMPARE(scene.words().complete_counter_zuheci.value("low_tide"), 2);
    QCOMPARE(scene.words().complete_counter_zuheci.value("np"), 3);
    QVERIFY(!scene.words().complete_counter_zuheci.contains("def"));
  }

  void the_names_follow_the_text() {
    TestCanvas canvas("first = 1\n");
    CanvasScene& scene = canvas.scene();
    scene.words().collect_classfied_words_of_onefile_to_complete();
    canvas.set_line(1, "second = 1");
    scene.words().collect_classfied_words_of_onefile_to_complete();
    QTRY_COMPARE(scene.words().var_word_list, QStringList("second"));
  }

  void names_are_found_by_their_first_letters() {
    TestCanvas canvas("read = Reader(resume, resume) + R  # rest\nÄra = 'red'\n");
    show(canvas);
    SceneWords& words = canvas.scene().words();
    words.collect_classfied_words_of_onefile_to_complete();
    QTRY_COMPARE(words.names_to_complete("re"), QStringList({"resume", "read", "Reader"}));
    QCOMPARE(words.names_to_complete("re", 1), QStringList("resume"));
    QCOMPARE(words.names_to_complete("READ"), QStringList({"Reader", "read"}));
    QCOMPARE(words.names_to_complete("read"), QStringList("Reader"));
    QCOMPARE(words.names_to_complete("ä"), QStringList("Ära"));
    QCOMPARE(words.names_to_complete(""), QStringList());
    QCOMPARE(words.names_to_complete("r"), words.names_to_complete("re"));

    canvas.scene().edit().enter({canvas.line(2), -1});
    QTest::keyClicks(&canvas.view(), "; region{reply}");
    QCOMPARE(words.names_to_complete("reg"), QStringList());
    QTest::keyClick(&canvas.view(), Qt::Key_Return);
    QCOMPARE(words.names_to_complete("reg"), QStringList("region"));
    QCOMPARE(words.names_to_complete("rep"), QStringList("reply"));
  }

  void a_name_is_offered_while_a_line_has_it() {
    TestCanvas canvas("tide = 1\n\ntide\n");
    show(canvas);
    SceneWords& words = canvas.scene().words();
    QStringList& edited = canvas.host().shared_completion.new_add_words_to_complete;
    words.collect_classfied_words_of_onefile_to_complete();
    QTRY_COMPARE(words.names_to_complete("ti"), QStringList("tide"));
    const auto type = [&canvas](int number, const auto& press) {
      canvas.scene().edit().enter({canvas.line(number), -1});
      press();
    };
    type(2, [&] { QTest::keyClicks(&canvas.view(), "tidal"); });
    type(1, [] {});
    QCOMPARE(words.names_to_complete("ti"), QStringList({"tide", "tidal"}));
    QCOMPARE(edited, QStringList("tidal"));
    // Somebody takes back a letter.
    type(2, [&] { QTest::keyClick(&canvas.view(), Qt::Key_Backspace); });
    QCOMPARE(words.names_to_complete("ti"), QStringList("tide"));
    QCOMPARE(canvas.scene().replaced_names(), QStringList("tidal"));
    QTest::keyClicks(&canvas.view(), "e");
    type(1, [] {});
    QTRY_COMPARE(edited, QStringList({"tide", "tidae"}));
    QTRY_COMPARE(words.names_to_complete("ti"), QStringList({"tide", "tidae"}));
    canvas.scene().undo().undo();
    canvas.scene().undo().undo();
    QTRY_COMPARE(words.names_to_complete("ti"), QStringList("tide"));
    QTRY_COMPARE(edited, QStringList("tide"));
  }

  void the_name_of_a_function_tells_how_much_it_is_used() {
    TestCanvas canvas(
        "def tide(x):\n"
        "    return tide (tide(x))\n"
        "a = tide  # tide(1)\n"
        "b = 'tide(1)', tides(1), _tide(1)\n"
        "c = wave.tide(1)\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    const auto point_at = [&canvas](const LinePtr& line) {
      QWidget* viewport = canvas.view().viewport();
      const QPoint place = canvas.view().mapFromScene(line->left() + 5, line->top() + line->h / 2);
      QHelpEvent event(QEvent::ToolTip, place, viewport->mapToGlobal(place));
      QCoreApplication::sendEvent(viewport, &event);
    };
    for (const LinePtr& other : {canvas.line(0), canvas.line(3)}) {
      point_at(canvas.line(1)->house()->name_line());
      QTRY_VERIFY(QToolTip::isVisible());
      QVERIFY(QToolTip::text().contains("Lines in this file that use it: 3"));
      point_at(other);
      QTRY_VERIFY(!QToolTip::isVisible());
    }
  }
};

const AddTest<SceneWordsTest> add("scene_words_test");
#include "scene_words_test.moc"
