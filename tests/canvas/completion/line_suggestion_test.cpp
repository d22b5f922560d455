#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

class AgentCanvas : public TestCanvas, private SuggestionSource {
 public:
  explicit AgentCanvas(const QString& text) : TestCanvas(text) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
  }

  bool has_consent = true;
  QList<CompletionRequest> requests;

 private:
  SuggestionSource& suggestion_source() override { return *this; }
  bool wants_completion_requests() const override { return has_consent; }
  void send_message_to_super(const CompletionRequest& request) override { requests += request; }
};

}  // namespace

// What is asked of the completion agent, and how long its answer is shown.
class LineSuggestionTest : public QObject {
  Q_OBJECT

 private slots:
  void sends_the_file_and_the_place_of_the_cursor() {
    const struct {
      QString file, sent;  // "|" is the text cursor
    } cases[] = {{"a = 1|\nb = 2\n", "a = 1|\nb = 2"},
                 {"x = '你好😀'|  # é\n\n", "x = '你好😀'|  # é"},
                 {"if a:\n    b = |2\n\n\n", "if a:\n    b = |2"},
                 {"if a:\n    b = 2\n    |\n\n", "if a:\n    b = 2\n    |"}};
    for (const auto& [file, sent] : cases) {
      AgentCanvas canvas(QString(file).remove('|'));
      const QString before = file.section('|', 0, 0);
      const LinePtr line = canvas.line(int(before.count('\n')) + 1);
      const qsizetype column = before.size() - before.lastIndexOf('\n') - 1;
      const int index = int(column - line->white_space().size());
      canvas.scene().edit().enter({line, index});
      CanvasCodeLineItem* item = canvas.scene().item_in_edit();
      canvas.scene().suggestion().send_message_to_super_from_item(*item);

      QCOMPARE(canvas.requests.size(), 1);
      const auto& request = canvas.requests.first();
      QCOMPARE(request.content.toUtf8().insert(request.offset, '|'), sent.toUtf8());
      QCOMPARE(request.scene, &canvas.scene());
    }
  }

  void a_click_asks_the_agent_only_with_consent() {
    AgentCanvas canvas("a = 1\nb = 2\n");
    const auto click = [&canvas](int number) {
      const QPointF place = row_of(*canvas.line(number)).center();
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {},
                        canvas.view().mapFromScene(place));
      QCoreApplication::processEvents();
    };
    canvas.has_consent = false;
    click(1);
    QVERIFY(canvas.requests.isEmpty());
    canvas.has_consent = true;
    click(2);
    QCOMPARE(canvas.requests.size(), 1);
  }

  void the_mouse_hides_a_suggestion_and_another_text_drops_it() {
    AgentCanvas canvas("a = 1\n");
    LineSuggestion& suggestion = canvas.scene().suggestion();
    suggestion.show_completion_of_supermaven(" + 1");
    QVERIFY(suggestion.is_shown());
    QTest::mouseMove(canvas.view().viewport(), {300, 300});
    QVERIFY(!suggestion.is_shown());
    canvas.scene().create_canvas_scene_content_from_py("b = 2\n");
    QCOMPARE(suggestion.super_completion(), "");
  }
};

const AddTest<LineSuggestionTest> add("line_suggestion_test");
#include "line_suggestion_test.moc"
