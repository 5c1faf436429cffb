import {
  type MermaidEdge,
  type MermaidGraph,
  type MermaidSubgraph,
  type NodeShape,
  registerNode,
} from './graph';
import { normalizeBrTags, optionalLabel } from './source';

/** A hyphen belongs to an id unless an arrow begins with it, and a dot where the id goes on behind it. */
export const NODE_ID = String.raw`(?:[\p{L}\p{M}\p{N}_]|\.(?=[\p{L}\p{N}_])|-(?![-.>]))+`;

const ID_REGEX = new RegExp(`^${NODE_ID}`, 'u');
const CLASS_SHORTHAND_REGEX = new RegExp(String.raw`^:::([\p{L}\p{N}_](?:${NODE_ID})?)`, 'u');
/** A circle or a cross at an end is drawn as an arrowhead. Before a small letter, "o" and "x" begin a name. */
const ARROW_REGEX =
  /^(<|[ox](?=[-=]))?((?:-\.+-|-{2,}|={2,})[ox](?=[\s|\p{Lu}])|-\.+->?|-{2,}>|={2,}>|-{3,}|={3,}|-.->)(?:\s*\|([^|]*)\|)?/u;
/** The form that carries its label between two halves of the arrow. */
const SPLIT_ARROW_REGEX =
  /^(<|[ox](?=[-=]))?(--|-\.|==)(.+?)((?:\.+-|-{2,}|={2,})[ox](?=[\s\p{Lu}])|-{2,}>|\.+->?|={2,}>|-{3,}|={3,})/u;
/** As in `a--ob`, where the line alone would be no arrow. */
const MARKED_END_REGEX = /^(<|[ox](?=[-=]))?((?:--|==)[ox])/;

/** Longer openings come first, since each shorter one is their prefix. */
const NODE_PATTERNS: ReadonlyArray<[open: string, close: string, shape: NodeShape]> = [
  ['(((', ')))', 'doublecircle'],
  ['([', '])', 'stadium'],
  ['((', '))', 'circle'],
  ['[[', ']]', 'subroutine'],
  ['[(', ')]', 'cylinder'],
  ['[/', '\\]', 'trapezoid'],
  ['[\\', '/]', 'trapezoid-alt'],
  ['[/', '/]', 'parallelogram'],
  ['[\\', '\\]', 'parallelogram-alt'],
  ['>', ']', 'asymmetric'],
  ['{{', '}}', 'hexagon'],
  ['[', ']', 'rectangle'],
  ['(', ')', 'rounded'],
  ['{', '}', 'diamond'],
];

type Arrow = Omit<MermaidEdge, 'source' | 'target'>;

function arrowStyleFromOp(op: string): MermaidEdge['style'] {
  if (op.includes('.')) return 'dotted';
  return op.startsWith('=') ? 'thick' : 'solid';
}

function consumeArrow(text: string): { arrow: Arrow; rest: string } | undefined {
  const match = ARROW_REGEX.exec(text) ?? SPLIT_ARROW_REGEX.exec(text) ?? MARKED_END_REGEX.exec(text);
  if (!match) return undefined;
  const [matched, start, opening = '', label, closing = ''] = match;
  const op = opening + closing;
  return {
    arrow: {
      label: optionalLabel(label),
      style: arrowStyleFromOp(op),
      hasArrowStart: Boolean(start),
      hasArrowEnd: /[>ox]$/.test(op),
    },
    rest: text.slice(matched.length).trim(),
  };
}

const OPENING_BRACKETS: Record<string, string> = { ']': '[', ')': '(', '}': '{' };

/** A label may hold brackets in pairs. Where they do not pair up, the first closing one ends it. */
function findLabelEnd(text: string, start: number, close: string): number {
  const closing = close.slice(-1);
  let depth = close.split(closing).length - 1;
  for (let index = start; index < text.length && depth > 0; index++) {
    if (text[index] === OPENING_BRACKETS[closing]) depth += 1;
    if (text[index] === closing) depth -= 1;
    const end = index + 1 - close.length;
    if (depth === 0 && end > start && text.startsWith(close, end)) return end;
  }
  return text.indexOf(close, start + 1);
}

function consumeShape(text: string): { label: string; shape: NodeShape; rest: string } | undefined {
  for (const [open, close, shape] of NODE_PATTERNS) {
    if (!text.startsWith(open)) continue;
    // A closing bracket inside quotes is part of the label.
    const quoteEnd = text[open.length] === '"' ? text.indexOf(`"${close}`, open.length + 1) : -1;
    const end = quoteEnd >= 0 ? quoteEnd + 1 : findLabelEnd(text, open.length, close);
    // A slash may also just begin a label, as in A[/etc/hosts]. The first bracket ends it either way.
    const isOtherNodes = /^[/\\]/.test(close) && quoteEnd < 0 && text.slice(0, end).includes(']');
    if (end >= 0 && !isOtherNodes)
      return {
        label: normalizeBrTags(text.slice(open.length, end)),
        shape,
        rest: text.slice(end + close.length),
      };
  }
  return undefined;
}

function consumeNode(
  text: string,
  graph: MermaidGraph,
  stack: MermaidSubgraph[],
): { id: string; rest: string } | undefined {
  const id = ID_REGEX.exec(text)?.[0];
  if (!id) return undefined;
  const declared = consumeShape(text.slice(id.length));
  if (declared) registerNode(graph, stack, { id, label: declared.label, shape: declared.shape });
  else if (!graph.nodes.has(id)) registerNode(graph, stack, { id, label: id, shape: 'rectangle' });

  const rest = declared?.rest ?? text.slice(id.length);
  const [shorthand = '', className] = CLASS_SHORTHAND_REGEX.exec(rest) ?? [];
  if (className) graph.classAssignments.set(id, className);
  return { id, rest: rest.slice(shorthand.length).trim() };
}

function consumeNodeGroup(
  text: string,
  graph: MermaidGraph,
  stack: MermaidSubgraph[],
): { ids: string[]; rest: string } | undefined {
  const ids: string[] = [];
  let rest = text;
  for (let node = consumeNode(rest, graph, stack); node; node = consumeNode(rest, graph, stack)) {
    ids.push(node.id);
    rest = node.rest;
    if (!rest.startsWith('&')) break;
    rest = rest.slice(1).trim();
  }
  return ids.length > 0 ? { ids, rest } : undefined;
}

/** Reads a chain such as `A & B --> C --> D` into the graph. What cannot be read is skipped. */
export function parseEdgeLine(line: string, graph: MermaidGraph, stack: MermaidSubgraph[]): void {
  let from = consumeNodeGroup(line, graph, stack);
  while (from) {
    const link = consumeArrow(from.rest);
    const to = link && consumeNodeGroup(link.rest, graph, stack);
    if (!link || !to) return;
    for (const source of from.ids) {
      for (const target of to.ids) graph.edges.push({ source, target, ...link.arrow });
    }
    from = to;
  }
}
