#include "analysis/python/python_syntax.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QMetaEnum>
#include <QProcess>
#include <QThreadPool>
#include <algorithm>
#include <array>
#include <atomic>
#include <future>
#include <mutex>
#include <numeric>
#include <span>
#include <vector>

#include "base/files.h"
#include "base/python_text.h"

// Outside the anonymous namespace, where the toolkit's macro would not link.
static QByteArray helper_script() {
  Q_INIT_RESOURCE(python_syntax);
  return *read_file(":/python_syntax_helper.py");
}

namespace {

template <typename Enum>
QString names_of() {
  const QMetaEnum names = QMetaEnum::fromType<Enum>();
  QStringList list;
  for (int i = 0; i < names.keyCount(); ++i) list += names.key(i);
  return list.join(',');
}

template <typename Row>
std::vector<Row> read_rows(const QByteArray& bytes) {
  std::vector<Row> rows(size_t(bytes.size()) / sizeof(Row));
  std::copy_n(bytes.data(), rows.size() * sizeof(Row), reinterpret_cast<char*>(rows.data()));
  return rows;
}

// In place of the number of a node.
constexpr int whole_tree = -1;
constexpr int only_error = -2;

// The parts of what python_syntax_helper.py answers.
struct Answer {
  QByteArray nodes;  // of a tree only
  QByteArray values;
  QByteArray text_sizes;
  QByteArray texts;
};

QStringList read_texts(const Answer& answer) {
  QStringList texts;
  const char* place = answer.texts.constData();
  for (const int size : read_rows<int>(answer.text_sizes)) {
    texts += QString(reinterpret_cast<const QChar*>(place), size / 2);
    place += size;
  }
  return texts;
}

std::optional<SyntaxError> read_error(const Answer& answer) {
  const std::vector<int> place = read_rows<int>(answer.values);
  if (!answer.nodes.isEmpty() || place.empty()) return std::nullopt;
  return SyntaxError{place[0] > 0 ? std::optional(place[0]) : std::nullopt, place[1],
                     read_texts(answer).first()};
}

// A text that several threads read and replace.
class SharedText {
 public:
  explicit SharedText(QString text) : text_(std::move(text)) {}

  QString text() const {
    const std::scoped_lock lock(mutex_);
    return text_;
  }
  void set_text(const QString& text) {
    const std::scoped_lock lock(mutex_);
    text_ = text;
  }

 private:
  mutable std::mutex mutex_;
  QString text_;
};

// The resident Python. It has a thread of its own, because no other can use the QProcess.
class PythonProcess {
 public:
  static PythonProcess& instance() {
    static PythonProcess process;
    return process;
  }

  Result<Answer> ask(int node, const QByteArray& source) {
    const std::array<int, 2> header{node, int(source.size())};
    const QByteArray question =
        QByteArray(reinterpret_cast<const char*>(header.data()), sizeof(header)) + source;
    // Shared, because the task may still be at its last step when its result is here.
    const auto task = std::make_shared<std::packaged_task<Result<Answer>()>>(
        [this, question] { return answer(question); });
    thread_.start([task] { (*task)(); });
    return task->get_future().get();
  }

  void set_interpreter(const QString& path) {
    interpreter_.set_text(path);
    thread_.start([this] { stop(); });
  }
  QString interpreter() const { return interpreter_.text(); }

 private:
  PythonProcess() {
    thread_.setMaxThreadCount(1);
    thread_.setExpiryTimeout(-1);
    qAddPostRoutine([] { instance().close(); });
  }

  void close() {
    closing_ = true;
    thread_.start([this] { stop(); });
    thread_.waitForDone();
  }

  // All below runs on the thread of the process.

  Result<Answer> answer(const QByteArray& question) {
    const QDeadlineTimer deadline(30'000);
    const bool is_old = process_ != nullptr;
    Result<Answer> answer = exchange(question, deadline);
    // A process that ended long ago shows it only now.
    if (!answer && is_old && !deadline.hasExpired()) answer = exchange(question, deadline);
    return answer;
  }

  Result<Answer> exchange(const QByteArray& question, const QDeadlineTimer& deadline) {
    if (closing_) return Error{ui_text("The program is ending.", "程序正在退出。")};
    if (!process_) start();
    std::array<quint32, 4> sizes;
    if (process_->waitForStarted() && process_->write(question) == question.size() &&
        wait_for(sizeof(sizes), deadline)) {
      process_->read(reinterpret_cast<char*>(sizes.data()), sizeof(sizes));
      if (wait_for(std::accumulate(sizes.begin(), sizes.end(), qint64(0)), deadline))
        return Answer{process_->read(sizes[0]), process_->read(sizes[1]), process_->read(sizes[2]),
                      process_->read(sizes[3])};
    }
    const QString message = QString::fromUtf8(process_->readAllStandardError());
    const QString reason = message.isEmpty() ? process_->errorString() : message;
    stop();
    return Error{ui_text("%1 can't analyse the source: %2", "%1 无法分析源代码：%2")
                     .arg(interpreter(), reason)};
  }

  void start() {
    process_ = std::make_unique<QProcess>();
    process_->setWorkingDirectory(QDir::rootPath());
    // Isolated and without site packages, so that no file of a project or user takes part.
    process_->start(interpreter(), {"-I", "-S", "-W", "ignore", "-c", helper_script(),
                                    names_of<SyntaxNode::Kind>(), names_of<SyntaxNode::Field>()});
  }

  void stop() {
    if (!process_) return;
    process_->kill();
    process_->waitForFinished();
    process_.reset();
  }

  bool wait_for(qint64 size, const QDeadlineTimer& deadline) {
    while (process_->bytesAvailable() < size) {
      if (closing_ || deadline.hasExpired() || process_->state() == QProcess::NotRunning)
        return false;
      process_->waitForReadyRead(100);
    }
    return true;
  }

  SharedText interpreter_{"python3"};
  std::unique_ptr<QProcess> process_;
  std::atomic<bool> closing_ = false;
  QThreadPool thread_;
};

// Python's columns count bytes of UTF-8, ours UTF-16 units.
class Columns {
 public:
  explicit Columns(const QByteArray& source) {
    units_.reserve(size_t(source.size()) + 1);
    int units = 0;
    for (const char character : source) {
      units_.push_back(units);
      const uchar byte = uchar(character);
      if (byte < 0x80 || byte >= 0xc0) units += byte >= 0xf0 ? 2 : 1;
      if (character == '\n') lines_.push_back(int(units_.size()));
    }
    units_.push_back(units);
  }

  int convert(int line, int column) const {
    if (line < 1 || line > std::ssize(lines_)) return column;
    const int start = lines_[line - 1];
    // Before 3.12, Python's places inside formatted strings can be beyond the text.
    return units_[std::clamp<int>(start + column, 0, units_.size() - 1)] - units_[start];
  }

 private:
  std::vector<int> lines_ = {0};  // where each begins, in bytes
  std::vector<int> units_;        // before each byte
};

}  // namespace

struct SyntaxNode::Tree {
  // As the helper sends it.
  struct Row {
    Kind kind;
    Kind ctx;
    int parent;
    Field field;
    int lineno;
    int end_lineno;
    int col_offset;
    int end_col_offset;
  };
  // Of a field that holds no node.
  struct Value {
    int node;
    Field field;
    ValueType type;
    int text;
  };

  QByteArray source;
  std::vector<Row> rows;
  std::vector<int> ends;  // the number behind a node's last descendant
  std::vector<Value> values;
  QStringList texts;

  Tree(const QByteArray& utf8, const Answer& answer)
      : source(utf8),
        rows(read_rows<Row>(answer.nodes)),
        ends(rows.size()),
        values(read_rows<Value>(answer.values)),
        texts(read_texts(answer)) {
    const Columns columns(source);
    for (Row& row : rows) {
      row.col_offset = columns.convert(row.lineno, row.col_offset);
      row.end_col_offset = columns.convert(row.end_lineno, row.end_col_offset);
    }
    for (int number = int(rows.size()) - 1; number >= 0; --number) {
      ends[number] = std::max(ends[number], number + 1);
      if (const int parent = rows[number].parent; parent >= 0)
        ends[parent] = std::max(ends[parent], ends[number]);
    }
  }

  std::span<const Value> values_of(int node) const {
    const auto [first, last] = std::ranges::equal_range(values, node, {}, &Value::node);
    return {first, last};
  }
};

SyntaxNode::SyntaxNode(std::shared_ptr<const Tree> tree, int number)
    : tree_(std::move(tree)), number_(number) {}

SyntaxNode::Kind SyntaxNode::kind() const { return tree_->rows[number_].kind; }
SyntaxNode::Kind SyntaxNode::ctx() const { return tree_->rows[number_].ctx; }
int SyntaxNode::lineno() const { return tree_->rows[number_].lineno; }
int SyntaxNode::end_lineno() const { return tree_->rows[number_].end_lineno; }
int SyntaxNode::col_offset() const { return tree_->rows[number_].col_offset; }
int SyntaxNode::end_col_offset() const { return tree_->rows[number_].end_col_offset; }
SyntaxNode::Field SyntaxNode::field() const { return tree_->rows[number_].field; }

std::optional<SyntaxNode> SyntaxNode::parent() const {
  const int parent = tree_->rows[number_].parent;
  return parent < 0 ? std::nullopt : std::optional(SyntaxNode(tree_, parent));
}

QList<SyntaxNode> SyntaxNode::children() const {
  QList<SyntaxNode> nodes;
  for (int child = number_ + 1; child < tree_->ends[number_]; child = tree_->ends[child])
    nodes += SyntaxNode(tree_, child);
  return nodes;
}

QList<SyntaxNode> SyntaxNode::children(Field field) const {
  QList<SyntaxNode> nodes = children();
  nodes.removeIf([field](const SyntaxNode& node) { return node.field() != field; });
  return nodes;
}

std::optional<SyntaxNode> SyntaxNode::child(Field field) const {
  const QList<SyntaxNode> nodes = children(field);
  return nodes.isEmpty() ? std::nullopt : std::optional(nodes.first());
}

QList<SyntaxNode> SyntaxNode::walk() const {
  QList<SyntaxNode> nodes;
  nodes.reserve(tree_->ends[number_] - number_);
  for (int node = number_; node < tree_->ends[number_]; ++node) nodes += SyntaxNode(tree_, node);
  return nodes;
}

std::optional<QString> SyntaxNode::text(Field field) const {
  const QStringList all = texts(field);
  return all.isEmpty() ? std::nullopt : std::optional(all.first());
}

QStringList SyntaxNode::texts(Field field) const {
  QStringList list;
  for (const Tree::Value& value : tree_->values_of(number_))
    if (value.field == field) list += tree_->texts[value.text];
  return list;
}

SyntaxNode::ValueType SyntaxNode::value_type() const {
  for (const Tree::Value& value : tree_->values_of(number_))
    if (value.field == Field::value) return value.type;
  return ValueType::None;
}

Result<ParsedSource> parse_python(QString text) {
  const QByteArray source = python_source(std::move(text)).toUtf8();
  const Result<Answer> answer = PythonProcess::instance().ask(whole_tree, source);
  if (!answer) return Error{answer.error()};
  if (const std::optional<SyntaxError> error = read_error(*answer)) return ParsedSource{{}, *error};
  return ParsedSource{SyntaxNode(std::make_shared<SyntaxNode::Tree>(source, *answer), 0), {}};
}

Result<std::optional<SyntaxError>> find_syntax_error(QString text) {
  const Result<Answer> answer =
      PythonProcess::instance().ask(only_error, python_source(std::move(text)).toUtf8());
  if (!answer) return Error{answer.error()};
  return read_error(*answer);
}

Result<QString> unparse(const SyntaxNode& node) {
  const Result<Answer> answer = PythonProcess::instance().ask(node.number_, node.tree_->source);
  if (!answer) return Error{answer.error()};
  if (const std::optional<SyntaxError> error = read_error(*answer))
    return Error{
        ui_text("Python can't write the code: %1", "Python 无法写出代码：%1").arg(error->message)};
  return read_texts(*answer).first();
}

void set_python_interpreter(const QString& path) {
  PythonProcess::instance().set_interpreter(path);
}

QString python_interpreter() { return PythonProcess::instance().interpreter(); }

int max_lineno_in_node(const SyntaxNode& node) {
  const QList<SyntaxNode> nodes = node.walk();
  return std::max_element(
             nodes.begin(), nodes.end(),
             [](const SyntaxNode& a, const SyntaxNode& b) { return a.lineno() < b.lineno(); })
      ->lineno();
}
