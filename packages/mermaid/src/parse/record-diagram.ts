import type { Direction } from './graph';

export type RelationEnd =
  | 'arrow'
  | 'inheritance'
  | 'composition'
  | 'aggregation'
  | 'interface'
  | 'one'
  | 'zero-or-one'
  | 'one-or-many'
  | 'zero-or-many';

/** A class or an entity: a title over sections of rows. */
export interface RecordNode {
  id: string;
  title: string;
  annotation?: string;
  sections: string[][];
}

export interface Relation {
  source: string;
  target: string;
  label?: string;
  dashed: boolean;
  sourceEnd?: RelationEnd;
  targetEnd?: RelationEnd;
  sourceCardinality?: string;
  targetCardinality?: string;
}

/** Class and entity-relationship diagrams differ in grammar, but are drawn alike. */
export interface RecordDiagram {
  direction: Direction;
  records: RecordNode[];
  relations: Relation[];
}

/** A name in quotes or backticks may hold blanks. */
export const QUOTED_NAME = '"[^"]+"|`[^`]+`';

export function unquoteName(name: string): string {
  return name.replace(/^(["`])(.+)\1$/, '$2');
}

export function ensureRecord(records: Map<string, RecordNode>, id: string): RecordNode {
  const record = records.get(id) ?? { id, title: id, sections: [[], []] };
  records.set(id, record);
  return record;
}
