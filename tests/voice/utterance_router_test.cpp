#include "voice/utterance_router.h"

#include "test_registry.h"

class UtteranceRouterTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_text_from_letters_and_from_what_recognisers_say_about_themselves() {
    const struct {
      QString heard;
      bool letters;
      Utterance expected;
    } cases[] = {
        {"self", false, {Utterance::Text, "self"}},
        {"none", false, {Utterance::Text, "None"}},
        {"s", true, {Utterance::Letters, "s"}},
        {"@*e*nd", false, {}},
        {"@*corr*ect2", true, {}},
        {"@revert", false, {}},
        {"ready@@**", false, {}},
    };
    for (const auto& [heard, letters, expected] : cases)
      QCOMPARE(understand(heard, letters), expected);
  }
};

const AddTest<UtteranceRouterTest> add("utterance_router_test");
#include "utterance_router_test.moc"
