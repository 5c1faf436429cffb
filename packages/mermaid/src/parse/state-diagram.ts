/*
 * Builds the same kind of graph as a flowchart from state diagram statements. Plain states become
 * rounded nodes and composite states become subgraphs, kept on a stack until their "}". Each line
 * is matched against all patterns first, and then the first fitting case acts on it. A transition
 * registers the states it names, so they need no declaration.
 */
import { NODE_ID } from './edge-line';
import {
  closeSubgraph,
  emptyGraph,
  type MermaidGraph,
  type MermaidSubgraph,
  parseDirectionStatement,
  registerNode,
} from './graph';
import { normalizeBrTags, optionalLabel } from './source';

const PSEUDO_STATE = '[*]';
const ENDPOINT = String.raw`(\[\*\]|${NODE_ID})`;
const COMPOSITE = new RegExp(String.raw`^state\s+(?:"([^"]+)"\s+as\s+)?(${NODE_ID})\s*\{$`, 'u');
const ALIAS = new RegExp(String.raw`^state\s+"(?<label>[^"]+)"\s+as\s+(?<id>${NODE_ID})$`, 'u');
const TRANSITION = new RegExp(String.raw`^${ENDPOINT}\s*-->\s*${ENDPOINT}(?:\s*:(.*)|;)?$`, 'u');
const DESCRIPTION = new RegExp(String.raw`^(?<id>${NODE_ID})\s*:\s*(?<label>.+)$`, 'u');

export function parseStateDiagram([, ...statements]: string[]): MermaidGraph {
  const graph = emptyGraph('TD');
  const stack: MermaidSubgraph[] = [];
  // Remembers which ids are subgraphs, so that a later transition to one does not also create a
  // node of that name.
  const compositeIds = new Set<string>();
  const pseudoStates = { start: 0, end: 0 };

  function resolveEndpoint(name: string, role: 'start' | 'end'): string {
    if (name !== PSEUDO_STATE) {
      if (!compositeIds.has(name)) registerNode(graph, stack, { id: name, label: name, shape: 'rounded' });
      return name;
    }
    const count = ++pseudoStates[role];
    // Each "[*]" gets a node of its own, counted per role over the whole diagram: "_start", then
    // "_start2".
    const id = `_${role}${count > 1 ? count : ''}`;
    registerNode(graph, stack, { id, label: '', shape: `state-${role}` });
    return id;
  }

  for (const line of statements) {
    const direction = parseDirectionStatement(line);
    const [, compositeLabel, compositeId] = COMPOSITE.exec(line) ?? [];
    const [, source, target, transitionLabel] = TRANSITION.exec(line) ?? [];
    const { id, label } = (ALIAS.exec(line) ?? DESCRIPTION.exec(line))?.groups ?? {};

    if (direction) {
      (stack.at(-1) ?? graph).direction = direction;
    } else if (compositeId) {
      compositeIds.add(compositeId);
      // In "Idle --> Busy" followed by "state Busy {", the transition has already made Busy a
      // node. It is removed here, and the edge then refers to the subgraph by the same id.
      graph.nodes.delete(compositeId);
      stack.push({ id: compositeId, label: compositeLabel ?? compositeId, nodeIds: [], children: [] });
    } else if (line === '}') {
      closeSubgraph(graph, stack);
    } else if (source && target) {
      graph.edges.push({
        source: resolveEndpoint(source, 'start'),
        target: resolveEndpoint(target, 'end'),
        label: optionalLabel(transitionLabel),
        style: 'solid',
        hasArrowStart: false,
        hasArrowEnd: true,
      });
    } else if (id && label) {
      registerNode(graph, stack, { id, label: normalizeBrTags(label), shape: 'rounded' });
    }
  }
  return graph;
}
