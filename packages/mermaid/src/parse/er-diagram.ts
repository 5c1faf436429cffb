/*
 * Reads the statements after the header in one pass and builds the records and relations of an
 * entity diagram. While a record's body is open, each line up to "}" becomes one of its rows;
 * otherwise a line is tried as a direction, then a relation, then an entity. Entities come into
 * being at their first mention, so a relation may precede the body of the entity it names. Lines
 * that match nothing are skipped, but a diagram without entities throws.
 */
import { type Direction, parseDirectionStatement } from './graph';
import {
  ensureRecord,
  QUOTED_NAME,
  type RecordDiagram,
  type RecordNode,
  type Relation,
  type RelationEnd,
  unquoteName,
} from './record-diagram';
import { normalizeBrTags, optionalLabel } from './source';

const NAME = String.raw`(${QUOTED_NAME}|[\p{L}\p{M}\p{N}_-]+)`;
const STYLE_CLASS = String.raw`(?::::\S+)?`;
const RELATION = new RegExp(
  String.raw`^${NAME}${STYLE_CLASS}\s*([|}][|o])(--|\.\.)([|o][|{])\s*${NAME}${STYLE_CLASS}\s*(?::(.*))?$`,
  'u',
);
const ENTITY = new RegExp(String.raw`^${NAME}\s*(?:\[(.+)\])?${STYLE_CLASS}\s*(\{\s*\}?)?$`, 'u');

function endOf(mark: string): RelationEnd {
  const optional = mark.includes('o');
  // The brace may stand on either side, so one test serves both ends: "}o" and "o{" give
  // "zero-or-many", "||" gives "one".
  if (/[{}]/.test(mark)) return optional ? 'zero-or-many' : 'one-or-many';
  return optional ? 'zero-or-one' : 'one';
}

export function parseErDiagram([, ...statements]: string[]): RecordDiagram {
  const records = new Map<string, RecordNode>();
  const relations: Relation[] = [];
  const entity = (name: string) => ensureRecord(records, normalizeBrTags(unquoteName(name)));
  let direction: Direction = 'TD';
  let body: RecordNode | undefined;

  for (const line of statements) {
    if (body) {
      if (line === '}') body = undefined;
      else body.sections[0]?.push(line.replace(/\s+/g, ' '));
      continue;
    }
    direction = parseDirectionStatement(line) ?? direction;
    const [, source, sourceEnd = '', stroke, targetEnd = '', target, label] = RELATION.exec(line) ?? [];
    const [, name, alias, opening] = ENTITY.exec(line) ?? [];

    if (source && target) {
      relations.push({
        source: entity(source).id,
        target: entity(target).id,
        label: optionalLabel(label),
        dashed: stroke === '..',
        sourceEnd: endOf(sourceEnd),
        targetEnd: endOf(targetEnd),
      });
    } else if (name) {
      const record = entity(name);
      if (alias) record.title = normalizeBrTags(alias);
      // An entity written with "{}" is complete on its own line. Opening a body for it would
      // swallow the statements that follow.
      if (opening === '{') body = record;
    }
  }

  if (records.size === 0) throw new Error('The entity-relationship diagram has no entities');
  return { direction, records: [...records.values()], relations };
}
