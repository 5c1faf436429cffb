/*
 * Turns the text of a view's filter into a yes-or-no test on a set of variables. The parser,
 * extended with word operators, builds a tree that `evaluate` walks recursively, looking names up
 * in the variables, the operators and the functions. Whatever is not found there throws, and the
 * compiled test turns that into false.
 */
import { isRecord } from '@ostral/core/json/is-record';
import jsep from 'jsep';

const DAY_MS = 24 * 60 * 60 * 1000;

// The words get the precedence of `||` and `&&`, so `a or b and c` reads as `a or (b and c)`.
for (const [word, precedence] of [
  ['or', 1],
  ['and', 2],
] as const)
  jsep.addBinaryOp(word, precedence);
// Binds tighter than any comparison: with a `messageCount` of 3, `not messageCount > 5` compares
// false with 5 and fails, while `not (messageCount > 5)` holds.
jsep.addUnaryOp('not');

type Operation = (left: unknown, right: unknown) => unknown;

const FUNCTIONS: Record<string, Operation> = {
  // Takes milliseconds and keeps fractions: 36 hours ago gives 1.5.
  daysSince: (timestamp) => (timestamp ? (Date.now() - Number(timestamp)) / DAY_MS : 0),
  contains: (whole, part) =>
    Array.isArray(whole) ? whole.includes(part) : String(whole).includes(String(part)),
};

const OPERATORS: Record<string, Operation> = {
  '==': (a, b) => a === b,
  '!=': (a, b) => a !== b,
  '<': (a, b) => Number(a) < Number(b),
  '<=': (a, b) => Number(a) <= Number(b),
  '>': (a, b) => Number(a) > Number(b),
  '>=': (a, b) => Number(a) >= Number(b),
  '+': (a, b) => Number(a) + Number(b),
  '-': (a, b) => Number(a) - Number(b),
  '*': (a, b) => Number(a) * Number(b),
  '/': (a, b) => Number(a) / Number(b),
  '&&': (a, b) => a && b,
  and: (a, b) => a && b,
  '||': (a, b) => a || b,
  or: (a, b) => a || b,
};

function own<Value>(table: Record<string, Value>, name: unknown): Value {
  // Own properties only, so that an expression cannot reach inherited names such as `constructor`.
  const value = typeof name === 'string' && Object.hasOwn(table, name) ? table[name] : undefined;
  if (value === undefined) throw new Error(`Unknown name: ${String(name)}`);
  return value;
}

function evaluate(expression: jsep.Expression | undefined, variables: Record<string, unknown>): unknown {
  // Without plug-ins the parser gives only its core nodes.
  const node = expression as jsep.CoreExpression | undefined;
  const operandValue = (operand: jsep.Expression | undefined) => evaluate(operand, variables);
  switch (node?.type) {
    case undefined:
      return undefined;
    case 'Literal':
      return node.value;
    case 'Identifier':
      return own(variables, node.name);
    case 'MemberExpression': {
      const owner = operandValue(node.object);
      return own(isRecord(owner) ? owner : {}, node.property.name);
    }
    case 'UnaryExpression':
      return node.operator === '-' ? -Number(operandValue(node.argument)) : !operandValue(node.argument);
    case 'BinaryExpression':
      // Both sides are evaluated before the operator runs, so an unknown name on the right of `or`
      // fails the expression even when the left side is true.
      return own(OPERATORS, node.operator)(operandValue(node.left), operandValue(node.right));
    case 'CallExpression':
      return own(FUNCTIONS, node.callee.name)(
        operandValue(node.arguments[0]),
        operandValue(node.arguments[1]),
      );
    default:
      throw new Error(`Unsupported expression: ${node?.type}`);
  }
}

/**
 * A saved view's filter as a test. The agent writes these, so the syntax tree is interpreted and never run as
 * script. An expression that cannot be parsed or evaluated holds for no session.
 */
export function compileViewExpression(text: string): (variables: Record<string, unknown>) => boolean {
  let tree: jsep.Expression | undefined;
  return (variables) => {
    try {
      tree ??= jsep(text);
      return Boolean(evaluate(tree, variables));
    } catch {
      return false;
    }
  };
}
