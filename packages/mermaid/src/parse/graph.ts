/**
 * Defines the graph that the flowchart and state parsers fill, with the helpers that keep it
 * consistent. A parser starts from `emptyGraph`, then passes the graph and its stack of open
 * subgraphs to the helpers. A node is stored once in the map, and subgraphs refer to it by id. The
 * last stack entry is the innermost subgraph, and a subgraph joins its parent or the graph when it
 * is closed.
 */
const DIRECTIONS = ['TD', 'TB', 'LR', 'BT', 'RL'] as const;

export type Direction = (typeof DIRECTIONS)[number];

export type NodeShape =
  | 'rectangle'
  | 'rounded'
  | 'diamond'
  | 'stadium'
  | 'circle'
  | 'doublecircle'
  | 'subroutine'
  | 'cylinder'
  | 'trapezoid'
  | 'trapezoid-alt'
  | 'parallelogram'
  | 'parallelogram-alt'
  | 'asymmetric'
  | 'hexagon'
  | 'state-start'
  | 'state-end';

export type StyleProps = Record<string, string>;

export interface MermaidNode {
  id: string;
  label: string;
  shape: NodeShape;
}

export interface MermaidEdge {
  /** Either end may name a subgraph. */
  source: string;
  target: string;
  label?: string;
  style: 'solid' | 'dotted' | 'thick';
  hasArrowStart: boolean;
  hasArrowEnd: boolean;
}

export interface MermaidSubgraph {
  id: string;
  label: string;
  nodeIds: string[];
  children: MermaidSubgraph[];
  direction?: Direction;
}

/** A flowchart or a state diagram. */
export interface MermaidGraph {
  direction: Direction;
  nodes: Map<string, MermaidNode>;
  edges: MermaidEdge[];
  subgraphs: MermaidSubgraph[];
  classDefs: Map<string, StyleProps>;
  /**
   * Maps an id to the class text given for it; a later assignment replaces the earlier one.
   */
  classAssignments: Map<string, string>;
  nodeStyles: Map<string, StyleProps>;
}

export function emptyGraph(direction: Direction): MermaidGraph {
  return {
    direction,
    nodes: new Map(),
    edges: [],
    subgraphs: [],
    classDefs: new Map(),
    classAssignments: new Map(),
    nodeStyles: new Map(),
  };
}

/**
 * Case does not matter, so "lr" gives "LR". A missing or unknown word gives undefined, which
 * callers use to fall through.
 */
export function toDirection(word: string | undefined): Direction | undefined {
  return DIRECTIONS.find((direction) => direction === word?.toUpperCase());
}

export function parseDirectionStatement(line: string): Direction | undefined {
  return toDirection(/^direction\s+(\w+)$/i.exec(line)?.[1]);
}

function trackInSubgraph(stack: MermaidSubgraph[], nodeId: string): void {
  const innermost = stack.at(-1);
  if (innermost && !innermost.nodeIds.includes(nodeId)) innermost.nodeIds.push(nodeId);
}

/** The first label and shape that a node is given hold. Until then, as in "A --> B" before "A[Start]", it shows its id. */
export function registerNode(graph: MermaidGraph, stack: MermaidSubgraph[], node: MermaidNode): void {
  const known = graph.nodes.get(node.id);
  // Setting an existing key keeps its place in the map, so a node that gains its label later stays
  // in order of first mention.
  if (!known || known.label === known.id) graph.nodes.set(node.id, node);
  trackInSubgraph(stack, node.id);
}

export function closeSubgraph(graph: MermaidGraph, stack: MermaidSubgraph[]): void {
  // Popping first makes the last entry the parent. With an empty stack, a stray closing statement
  // does nothing.
  const closed = stack.pop();
  if (closed) (stack.at(-1)?.children ?? graph.subgraphs).push(closed);
}
