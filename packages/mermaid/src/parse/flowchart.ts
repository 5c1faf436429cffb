/*
 * Turns flowchart text into a graph, one statement at a time. The header must yield a direction or
 * parsing throws; each later statement is tried as undrawn, style, direction, subgraph start or
 * "end", and whatever remains is read as nodes and edges. The stack holds the open subgraphs,
 * innermost last, and is shared with the edge parser and `closeSubgraph`.
 */
import { parseEdgeLine } from './edge-line';
import {
  closeSubgraph,
  emptyGraph,
  type MermaidGraph,
  type MermaidSubgraph,
  parseDirectionStatement,
  type StyleProps,
  toDirection,
} from './graph';
import { normalizeBrTags, splitStatements } from './source';

/** Statements that draw nothing here. Read as nodes, each would leave a box named after its keyword. */
const UNDRAWN_STATEMENT = /^(?:click\s+\w|linkStyle\s+\w|acc(?:Title|Descr)\s*:)/;

function parseStyleProps(text: string): StyleProps {
  // The first colon divides name from value, so "fill:#f96,stroke:#333" gives two entries. A piece
  // that lacks a name or a value is dropped.
  const pairs = text.split(',').flatMap((piece) => {
    const colon = piece.indexOf(':');
    const name = piece.slice(0, colon).trim();
    const value = piece.slice(colon + 1).trim();
    return colon > 0 && name && value ? [[name, value] as const] : [];
  });
  return Object.fromEntries(pairs);
}

/**
 * Returns whether the line was a style statement, so that the caller reads no nodes from it.
 * "style --> B" fails the pattern and stays an edge.
 */
function parseStyleStatement(line: string, graph: MermaidGraph): boolean {
  const [, keyword, subject = '', rest = ''] =
    /^(classDef|class|style)\s+([\p{L}\p{M}\p{N}_.,-]+)\s+([\p{L}\p{N}_].*)$/u.exec(line) ?? [];
  const names = subject.split(',');
  if (keyword === 'classDef') for (const name of names) graph.classDefs.set(name, parseStyleProps(rest));
  if (keyword === 'class') for (const id of names) graph.classAssignments.set(id, rest);
  if (keyword === 'style') {
    // Repeated `style` statements add up, with the later value winning for the same property.
    for (const id of names)
      graph.nodeStyles.set(id, { ...graph.nodeStyles.get(id), ...parseStyleProps(rest) });
  }
  return keyword !== undefined;
}

/**
 * "core [Orders]" gives the id "core". Without brackets the heading serves as both: "Order flow"
 * becomes the id "Order_flow" and keeps its label.
 */
function openSubgraph(heading: string): MermaidSubgraph {
  const [, id, label] = /^([\p{L}\p{M}\p{N}_.-]+)\s*\[(.+)\]$/u.exec(heading) ?? [];
  return {
    id: id ?? heading.replace(/\s+/g, '_').replace(/[^\p{L}\p{M}\p{N}_]/gu, ''),
    label: normalizeBrTags(label ?? heading),
    nodeIds: [],
    children: [],
  };
}

export function parseFlowchart(lines: string[]): MermaidGraph {
  // Splitting comes before the header is taken, so "graph TD; A --> B" works on a single line.
  const [header = '', ...statements] = lines.flatMap(splitStatements);
  const direction = toDirection(/^(?:graph|flowchart)\s+(\w+)$/i.exec(header)?.[1]);
  if (!direction) {
    throw new Error(
      `Invalid mermaid header: "${header}". Expected "graph TD", "flowchart LR", "stateDiagram-v2", etc.`,
    );
  }
  const graph = emptyGraph(direction);
  const stack: MermaidSubgraph[] = [];

  for (const line of statements) {
    if (UNDRAWN_STATEMENT.test(line) || parseStyleStatement(line, graph)) continue;
    const innerDirection = parseDirectionStatement(line);
    const heading = /^subgraph\s+(.+)$/.exec(line)?.[1];
    const innermost = stack.at(-1);
    if (innerDirection) {
      if (innermost) innermost.direction = innerDirection;
    } else if (heading) stack.push(openSubgraph(heading));
    else if (line === 'end') closeSubgraph(graph, stack);
    else parseEdgeLine(line, graph, stack);
  }
  return graph;
}
