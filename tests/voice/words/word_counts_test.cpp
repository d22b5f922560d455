#include "voice/words/word_counts.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "base/files.h"
#include "canvas/test_canvas.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Counts the words of the files named by its arguments. Of the pairs, some hundred of each file are
// enough; those over a line end are among them.
constexpr const char* count_in_python = R"(
import collections, json, re, sys
cut = re.compile('(?<=[a-zA-Z])(?=[^a-zA-Z])|(?<=[^a-zA-Z])(?=[a-zA-Z])')
for path in sys.argv[1:]:
    counts, pairs = collections.Counter(), collections.Counter()
    separators = collections.defaultdict(collections.Counter)
    order = []
    for line in open(path, encoding='utf-8'):
        tokens = [piece.strip() or ' ' for piece in cut.split(line)]
        places = [i for i, token in enumerate(tokens) if re.search('[a-zA-Z]', token)]
        order += [tokens[i] for i in places]
        for a, b in zip(places, places[1:]):
            pair = tokens[a], tokens[b]
            pairs[pair] += 1
            between = tokens[a + 1]
            if len(between) <= 3 and not re.search('[0-9]', between):
                separators[pair][between] += 1
    counts.update(order)
    asked = sorted(set(zip(order, order[1:])))
    asked = asked[::len(asked) // 300 + 1]
    print(json.dumps([counts, [[*pair, pairs[pair], [s for s, _ in separators[pair].most_common()]]
                               for pair in asked]]))
)";

constexpr const char* difficult =
    "        self.name = value_1\nfoo_bar2baz\nx = (y)\nx == (y)\na    b\tb\n"
    "a\u00a0b a\u0085b a\u2028b a\fb a\x1c"
    "b a \u3000.\u3000 b\n"
    "a\u0661b a\U0001f600\U0001f600\U0001f600b a\u00e9b \u540d\u5b57name\r"
    "self.name self(name self.name\r\nself\nname";

}  // namespace

class WordCountsTest : public QObject {
  Q_OBJECT
 private slots:
  void counts_as_python_does() {
    const QTemporaryDir folder;
    QStringList paths;
    const auto add = [&](const QByteArray& content) {
      if (!decode_utf8(content)) return;
      paths += folder.filePath(QString::number(paths.size()));
      QVERIFY(write_file(paths.last(), content));
    };
    add(difficult);
    for (const QString& path : python_files()) add(variants(*read_file(path))[2].content);
    const QList<QByteArray> answers = run_python(count_in_python, {}, paths).split('\n');
    QCOMPARE(answers.size(), paths.size() + 1);
    for (qsizetype i = 0; i < paths.size(); ++i) {
      const WordCounter words(*decode_utf8(*read_file(paths[i])));
      const QJsonArray expected = QJsonDocument::fromJson(answers[i]).array();
      QVariantHash counts;
      for (const auto& [word, count] : words.counts().asKeyValueRange()) counts[word] = count;
      QCOMPARE(QJsonObject::fromVariantHash(counts), expected[0].toObject());
      for (const QJsonValue& pair : expected[1].toArray()) {
        const QString word = pair[0].toString();
        const QString next = pair[1].toString();
        QCOMPARE(words.count(word, next), pair[2].toInt());
        const WordCounts separators = words.separators(word, next);
        QCOMPARE(QJsonArray::fromStringList(top_completions_by_count({}, separators, INT_MAX)),
                 pair[3].toArray());
      }
    }
  }

  void the_project_learns_from_each_file() {
    TestCanvas tide;
    TestCanvas wave;
    tide.scene().pyfile_path = "tide.py";
    wave.scene().pyfile_path = "wave.py";
    ProjectWords words;
    words.count_words_in_file(&tide.scene(), "self.name\nself(name self.name\n");
    QTRY_COMPARE(words.count("self", "name"), 3);
    QCOMPARE(words.most_common_word("self", "name"), QStringList({".", "("}));
    QCOMPARE(tide.scene().words().project_words_counter.value("self"), 3);
    words.count_words_in_file(&wave.scene(), "self name self(name\n");
    QTRY_COMPARE(words.count("self", "name"), 5);
    QCOMPARE(words.most_common_word("self", "name"), QStringList({".", "(", " "}));
    QCOMPARE(words.counts().value("self"), 5);
    QCOMPARE(wave.scene().words().project_words_counter.value("self"), 2);
    QCOMPARE(words.count("name", "self"), 2);
    QCOMPARE(words.count("never", "seen"), 0);
    QCOMPARE(words.most_common_word("never", "seen"), QStringList());
    words.count_words_in_file(&tide.scene(), "other.name\n");  // opened again
    QTRY_COMPARE(words.counts().value("other"), 1);
    QCOMPARE(words.count("self", "name"), 2);
    QCOMPARE(words.counts().value("self"), 2);
  }
};

const AddTest<WordCountsTest> add("word_counts_test");
#include "word_counts_test.moc"
