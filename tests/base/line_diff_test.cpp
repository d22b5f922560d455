/*
 * Tests comparing lists of lines and changing ranges of them. Python's difflib serves as the
 * model: hundreds of random pairs go to it as JSON in one call, and LineMatcher must report the
 * same changes. The other tests cover long input, odd line numbers and the comparison of files.
 */
#include "base/line_diff.h"

#include <random>

#include "base/files.h"
#include "python.h"
#include "test_registry.h"

namespace {

using Lines = QStringList;

// Random lines, or the first list with some lines changed: both kinds of lists get compared.
std::pair<Lines, Lines> random_lists(std::mt19937& random) {
  const auto below = [&random](int limit) { return int(random() % limit); };
  // Few different lines mean many repeats, many mean hardly any. SequenceMatcher leaves out very
  // frequent lines once the second list has 200 or more, so both the kinds of lines and the
  // lengths have to vary.
  const int different_lines = std::array{2, 4, 20, 150, 1000}[below(5)];
  const auto random_line = [&] { return QString::number(below(different_lines)); };
  const auto random_list = [&] {
    // Three of four lists have up to 600 lines, the others at most 7 and sometimes none.
    Lines lines(below(4) ? below(601) : below(8));
    std::generate(lines.begin(), lines.end(), random_line);
    return lines;
  };
  const Lines first = random_list();
  if (below(2)) return {first, random_list()};
  Lines second;
  for (const QString& line : first) {
    // Of 24 equally likely values 0 drops the line, 1 replaces it and 2 adds another after it. The
    // rest keep it.
    const int change = below(24);
    if (change != 0) second += change == 1 ? random_line() : line;
    if (change == 2) second += random_line();
  }
  return {first, second};
}

QJsonArray to_json(const QList<LineChange>& changes) {
  // The order must match the values of ChangeTag, which serve as the index.
  const QStringList tags = {"replace", "delete", "insert"};
  QJsonArray result;
  for (const LineChange& change : changes)
    result += QJsonArray{tags[int(change.tag)], change.start, change.end,
                         QJsonArray::fromStringList(change.lines)};
  return result;
}

}  // namespace

class LineDiffTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_same_differences_as_python() {
    // A fixed seed gives the same lists on each run, so a failure can be repeated.
    std::mt19937 random(20240501);
    std::vector<std::pair<Lines, Lines>> cases;
    std::generate_n(std::back_inserter(cases), 400, [&] { return random_lists(random); });
    QJsonArray input;
    for (const auto& [first, second] : cases)
      input += QJsonArray{QJsonArray::fromStringList(first), QJsonArray::fromStringList(second)};

    const QByteArray output = run_python(R"(
import difflib, json, sys
def change(a, b, tag, i, end, j, j_end):
    if tag == "insert":
        return [tag, i, -1, b[j:j_end]]
    return [tag, i + 1, end, b[j:j_end] if tag == "replace" else a[i:end]]
print(json.dumps([[change(a, b, *code)
                   for code in difflib.SequenceMatcher(None, a, b).get_opcodes()
                   if code[0] != "equal"] for a, b in json.load(sys.stdin)]))
)",
                                         QJsonDocument(input).toJson());
    const QJsonArray expected = QJsonDocument::fromJson(output).array();
    // Has to come first: if Python failed, the array would be empty and the loop below would check
    // nothing.
    QCOMPARE(expected.size(), std::ssize(cases));
    for (int i = 0; i < expected.size(); ++i)
      QCOMPARE(to_json(LineMatcher(cases[i].first, cases[i].second).changes()),
               expected[i].toArray());
  }

  // One search for each single line: recursion would go 20,000 deep.
  void compares_long_files_that_differ_in_every_second_line() {
    Lines first, second;
    for (int i = 0; i < 20'000; ++i) {
      first += {QString::number(i), "old"};
      second += {QString::number(i), "new"};
    }
    QCOMPARE(LineMatcher(first, second).changes().size(), 20'000);
  }

  void changes_ranges_of_lines() {
    const QString text = "1\r\n2\n3\n4\n5\n";
    const auto inserted = [&](int line) { return insert_lines_at(text, line, {"x"}); };
    const auto replaced = [&](int start, int end) {
      return replace_line_range(text, start, end, {"x"});
    };
    // The number is that of the line after which to insert; 0 is the very beginning and one past
    // the end appends. The results use \n and have none at the end.
    QCOMPARE(inserted(0), "x\n1\n2\n3\n4\n5");
    QCOMPARE(inserted(2), "1\n2\nx\n3\n4\n5");
    QCOMPARE(inserted(9), "1\n2\n3\n4\n5\nx");
    QCOMPARE(insert_lines_at("", 0, {"x", "y"}), "x\ny");
    QCOMPARE(replaced(2, 3), "1\nx\n4\n5");
    QCOMPARE(replaced(3, 2), "1\n2\nx\n3\n4\n5");
    // Follows Python's slices: start - 1 is -1, so the lines before are all but the last, and
    // those after are all from 0. Hence 1 to 4 appear twice.
    QCOMPARE(replaced(0, 0), "1\n2\n3\n4\nx\n1\n2\n3\n4\n5");
    QCOMPARE(delete_line_range(text, 2, 3), "1\n4\n5");
    QCOMPARE(delete_line_range(text, 4, 2), "1\n2\n3\n3\n4\n5");
  }

  void compares_files_without_white_space_at_line_ends() {
    const QTemporaryDir folder;
    const QString path1 = folder.filePath("1.py");
    const QString path2 = folder.filePath("2.py");
    QVERIFY(write_file(path1, "a  \r\nb\nc"));
    QVERIFY(write_file(path2, "a\nc\t\n"));
    const QList<LineChange> without_b = {{ChangeTag::Delete, 2, 2, {"b"}}};

    // The text in the third place counts only when no second path is given, as in the call with {}
    // below.
    const Result<FileDiff> with_file = diff_file_lines(path1, path2, "not read");
    QVERIFY(with_file);
    QCOMPARE(with_file->changes, without_b);
    QCOMPARE(with_file->first_lines, Lines({"a", "b", "c"}));
    QCOMPARE(diff_file_lines(path1, {}, "a\nc")->changes, without_b);
    QVERIFY(!diff_file_lines(path1, folder.filePath("missing.py")));
    QVERIFY(!diff_file_lines(folder.filePath("missing.py")));
  }
};

const AddTest<LineDiffTest> add("line_diff_test");
#include "line_diff_test.moc"
