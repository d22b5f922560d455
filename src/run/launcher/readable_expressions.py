"""Compiles expressions that come from outside, so that they can read but never act."""
import ast

CALLS = set(
    "abs all any bool dict float int isinstance len list max min repr round set sorted str sum"
    " tuple type".split()
)
PARTS = (
    *(ast.Name, ast.Load, ast.Constant, ast.Attribute, ast.Compare, ast.BinOp, ast.BoolOp),
    *(ast.UnaryOp, ast.IfExp, ast.List, ast.Tuple, ast.Set, ast.Dict),
    *(ast.operator, ast.boolop, ast.unaryop, ast.cmpop),
)


def compile_reading(text):
    """Raises a ValueError when the expression may do more than read."""
    expression = Reading().visit(ast.parse(text.strip(), mode="eval"))
    return compile(ast.fix_missing_locations(expression), "<watch>", "eval")


def refuse(is_refused):
    if is_refused:
        raise ValueError("only reading expressions are evaluated")


def call(reader, *values):
    """By a name that Python has not, so that no function of the program can take its place."""
    return ast.Call(ast.Name("read " + reader, ast.Load()), list(values), [])


class Reading(ast.NodeTransformer):
    """Leaves what could change something to the readers in watched_values.py."""

    def visit_Expression(self, node):
        return ast.Expression(self.visit(node.body))

    def generic_visit(self, node):
        refuse(not isinstance(node, PARTS))
        return super().generic_visit(node)

    def visit_Attribute(self, node):
        refuse(node.attr.startswith("__"))
        return self.generic_visit(node)

    def visit_Dict(self, node):
        refuse(None in node.keys)  # {**mapping} calls its methods
        return self.generic_visit(node)

    def visit_Call(self, node):
        refuse(not isinstance(node.func, ast.Name) or node.func.id not in CALLS or node.keywords)
        return call(node.func.id, *map(self.visit, node.args))

    def visit_BinOp(self, node):
        refuse(isinstance(node.op, (ast.Pow, ast.LShift, ast.MatMult)))
        return call(type(node.op).__name__, self.visit(node.left), self.visit(node.right))

    def visit_Compare(self, node):
        self.generic_visit(node)
        if not any(isinstance(operator, (ast.In, ast.NotIn)) for operator in node.ops):
            return node
        refuse(len(node.ops) > 1)
        search = call("in", node.left, node.comparators[0])
        return search if isinstance(node.ops[0], ast.In) else ast.UnaryOp(ast.Not(), search)

    def visit_Subscript(self, node):
        return call("item", self.visit(node.value), self.visit(node.slice))

    def visit_Slice(self, node):
        ends = (node.lower, node.upper, node.step)
        return call("slice", *(self.visit(end) if end else ast.Constant(None) for end in ends))

    # Python 3.8 wraps what stands between the brackets.
    def visit_Index(self, node):
        return self.visit(node.value)

    def visit_ExtSlice(self, node):
        return ast.Tuple([self.visit(part) for part in node.dims], ast.Load())
