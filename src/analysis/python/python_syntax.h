#pragma once

#include <QList>
#include <QObject>
#include <QStringList>
#include <memory>
#include <optional>

#include "base/result.h"

struct ParsedSource;

// A node of Python's own syntax tree, with the kinds and field names of its module `ast`. Cheap to
// copy, and safe to use on several threads; the tree lives as long as one of its nodes.
//
//   using enum SyntaxNode::Kind;
//   for (const SyntaxNode& node : module.walk()) {
//     if (node.kind() == FunctionDef) names += *node.text(SyntaxNode::Field::name);
//   }
class SyntaxNode {
  Q_GADGET
 public:
  // Python's process gets the names of Kind and Field from here. "Other" are those of versions that
  // nobody knew yet.
  // clang-format off
  enum class Kind {
    Other, Module,
    FunctionDef, AsyncFunctionDef, ClassDef, Return, Delete, Assign, TypeAlias, AugAssign,
    AnnAssign, For, AsyncFor, While, If, With, AsyncWith, Match, Raise, Try, TryStar, Assert,
    Import, ImportFrom, Global, Nonlocal, Expr, Pass, Break, Continue,
    BoolOp, NamedExpr, BinOp, UnaryOp, Lambda, IfExp, Dict, Set, ListComp, SetComp, DictComp,
    GeneratorExp, Await, Yield, YieldFrom, Compare, Call, FormattedValue, Interpolation, JoinedStr,
    TemplateStr, Constant, Attribute, Subscript, Starred, Name, List, Tuple, Slice,
    Load, Store, Del,
    And, Or, Add, Sub, Mult, MatMult, Div, Mod, Pow, LShift, RShift, BitOr, BitXor, BitAnd,
    FloorDiv, Invert, Not, UAdd, USub, Eq, NotEq, Lt, LtE, Gt, GtE, Is, IsNot, In, NotIn,
    comprehension, ExceptHandler, arguments, arg, keyword, alias, withitem, match_case,
    MatchValue, MatchSingleton, MatchSequence, MatchMapping, MatchClass, MatchStar, MatchAs,
    MatchOr, TypeVar, ParamSpec, TypeVarTuple
  };
  Q_ENUM(Kind)
  enum class Field {
    Other, annotation, arg, args, asname, attr, bases, body, bound, cases, cause, cls, comparators,
    context_expr, conversion, decorator_list, default_value, defaults, elt, elts, exc, finalbody,
    format_spec, func, generators, guard, handlers, id, ifs, is_async, items, iter, key, keys,
    keywords, kind, kw_defaults, kwarg, kwd_attrs, kwd_patterns, kwonlyargs, left, level, lower,
    module, msg, name, names, op, operand, ops, optional_vars, orelse, pattern, patterns,
    posonlyargs, rest, returns, right, simple, slice, step, str, subject, tag, target, targets,
    test, type, type_comment, type_ignores, type_params, upper, value, values, vararg
  };
  Q_ENUM(Field)
  // clang-format on
  enum class ValueType { None, Text, Bytes, Integer, Float, Complex, Bool, Ellipsis };

  Kind kind() const;
  // Load, Store or Del, which are no nodes here; Other for kinds that are not read or written.
  Kind ctx() const;

  // Lines count from 1, columns from 0 in UTF-16 units; -1 for kinds without a place, such as
  // Module and arguments.
  int lineno() const;
  int end_lineno() const;
  int col_offset() const;
  int end_col_offset() const;

  std::optional<SyntaxNode> parent() const;
  // The parent's field that holds this node.
  Field field() const;

  // In the order of the fields. An empty place in a list, such as the key of `**other` in a
  // dictionary, has no node.
  QList<SyntaxNode> children() const;
  QList<SyntaxNode> children(Field field) const;
  std::optional<SyntaxNode> child(Field field) const;
  // This node and all below it, each before its children.
  QList<SyntaxNode> walk() const;

  // A field that holds no node: names as they are, numbers as Python writes them, bytes with a
  // character for each. Nothing for None and for what the source leaves out.
  std::optional<QString> text(Field field) const;
  // The same for a list, such as the names of a global statement.
  QStringList texts(Field field) const;
  // Of the field `value`, which a constant has.
  ValueType value_type() const;

  // The same node of the same tree.
  bool operator==(const SyntaxNode&) const = default;

 private:
  struct Tree;
  friend Result<ParsedSource> parse_python(QString text);
  friend Result<QString> unparse(const SyntaxNode& node);
  SyntaxNode(std::shared_ptr<const Tree> tree, int number);

  std::shared_ptr<const Tree> tree_;
  int number_;
};

// Why Python refuses a source.
struct SyntaxError {
  std::optional<int> lineno;  // from 1; missing also when the source is too deeply nested
  int column = 0;             // from 0, in UTF-16 units
  QString message;
};

struct ParsedSource {
  std::optional<SyntaxNode> module;  // none: see the error
  SyntaxError error;
};

// The functions below ask one Python process, which starts with the first question. They wait for
// its answer and can be called from every thread but the window's, which uses
//   in_background(this, [text] { return parse_python(text); }, ...);
// An Error says that Python can't be run or does not answer.

// A byte-order mark at the beginning does not count.
Result<ParsedSource> parse_python(QString text);

// Why Python would not run the text; none when it would. Finds more than parse_python(), such as a
// `return` outside a function, and is much quicker.
Result<std::optional<SyntaxError>> find_syntax_error(QString text);

// The source of a node, made anew from the tree in Python's own spacing and quoting.
Result<QString> unparse(const SyntaxNode& node);

// The interpreter for all further questions; "python3" until then. Does not wait.
void set_python_interpreter(const QString& path);
QString python_interpreter();

// The last line on which the node or one below it begins, -1 when none has a line.
int max_lineno_in_node(const SyntaxNode& node);
