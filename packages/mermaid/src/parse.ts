import { parseClassDiagram } from './parse/class-diagram';
import { parseErDiagram } from './parse/er-diagram';
import { parseFlowchart } from './parse/flowchart';
import type { MermaidGraph } from './parse/graph';
import type { RecordDiagram } from './parse/record-diagram';
import { parseSequenceDiagram, type SequenceDiagram } from './parse/sequence-diagram';
import { prepareLines } from './parse/source';
import { parseStateDiagram } from './parse/state-diagram';

export type Diagram =
  | ({ kind: 'graph' } & MermaidGraph)
  | ({ kind: 'sequence' } & SequenceDiagram)
  | ({ kind: 'records' } & RecordDiagram);

/** Reads a flowchart or a state diagram. Only an empty text and a wrong header throw; other faults are skipped. */
export function parseMermaid(text: string): MermaidGraph {
  const lines = prepareLines(text);
  return /^stateDiagram(-v2)?$/i.test(lines[0]) ? parseStateDiagram(lines) : parseFlowchart(lines);
}

/** Reads any of the five kinds that the engine draws, and so decides what counts as a valid diagram. */
export function parseDiagram(text: string): Diagram {
  const lines = prepareLines(text);
  switch (lines[0].toLowerCase()) {
    case 'sequencediagram':
      return { kind: 'sequence', ...parseSequenceDiagram(lines) };
    case 'classdiagram':
    case 'classdiagram-v2':
      return { kind: 'records', ...parseClassDiagram(lines) };
    case 'erdiagram':
      return { kind: 'records', ...parseErDiagram(lines) };
    default:
      return { kind: 'graph', ...parseMermaid(text) };
  }
}
