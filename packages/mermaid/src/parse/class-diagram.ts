/*
 * Turns the lines of a class diagram into records and the relations between them. Each statement
 * is tried against several patterns, and the first kind that fits, in the order of the branches,
 * decides what happens. An open class body overrides this: its lines go to that record as members
 * until a closing brace. Records are created on first mention, so declarations and relations may
 * come in either order.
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
import { optionalLabel } from './source';

const PLAIN_NAME = String.raw`[\p{L}\p{M}\p{N}_]+`;
/**
 * The generic part is matched but not captured, so `Box~T~` in a relation refers to the record
 * `Box`.
 */
const NAME = String.raw`(${PLAIN_NAME}|${QUOTED_NAME})(?:~\S*~)?`;
const CARDINALITY = String.raw`\s*(?:"([^"]*)")?\s*`;
const DECLARATION = new RegExp(
  String.raw`^class\s+(${PLAIN_NAME}|${QUOTED_NAME})(~[^{]*~)?\s*(?:\["([^"]+)"\])?(?::::\S+)?\s*(\{.*)?$`,
  'u',
);
/**
 * An "o" is an end mark only with a space or quote on its outer side. In `A --order` it begins the
 * name.
 */
const RELATION = new RegExp(
  String.raw`^${NAME}${CARDINALITY}(<\||<|\*|\(\)|(?<=[\s"])o)?(--|\.\.)(\|>|>|\*|\(\)|o(?=[\s"]))?${CARDINALITY}${NAME}\s*(?::(.*))?$`,
  'u',
);
const MEMBER = new RegExp(String.raw`^${NAME}\s*:\s*(.+)$`, 'u');
const ANNOTATION = /^<<(.+)>>\s*(\S*)$/;

const ENDS: Record<string, RelationEnd> = {
  '<|': 'inheritance',
  '|>': 'inheritance',
  '<': 'arrow',
  '>': 'arrow',
  '*': 'composition',
  o: 'aggregation',
  '()': 'interface',
};

/** Mermaid writes the angle brackets of a generic type as tildes. */
function withGenerics(text: string): string {
  // A tilde between word characters opens and the remaining ones close, so `List~int~` becomes
  // `List<int>`. One at the very start is kept.
  return text.replace(/(?<=\w)~(?=\w)/g, '<').replace(/(?<=.)~/g, '>');
}

/**
 * Members with a parenthesis go to the second section, others to the first. Empty text adds
 * nothing.
 */
function addMember(record: RecordNode, member: string): void {
  const annotation = ANNOTATION.exec(member)?.[1];
  if (annotation) record.annotation = annotation;
  else if (member) record.sections[member.includes('(') ? 1 : 0]?.push(withGenerics(member));
}

export function parseClassDiagram([, ...statements]: string[]): RecordDiagram {
  const records = new Map<string, RecordNode>();
  const relations: Relation[] = [];
  let direction: Direction = 'TD';
  let body: RecordNode | undefined;

  function readBody(record: RecordNode, text: string): void {
    addMember(record, text.replace(/\}$/, '').trim());
    // A body written on one line closes here at once; otherwise the next lines continue it.
    body = text.endsWith('}') ? undefined : record;
  }

  for (const line of statements) {
    if (body) {
      readBody(body, line);
      continue;
    }
    direction = parseDirectionStatement(line) ?? direction;
    // A pattern that fails yields an empty list, which leaves its names undefined and its branch
    // untaken.
    const [, declared, generic = '', title, opening] = DECLARATION.exec(line) ?? [];
    const [
      ,
      source,
      sourceCardinality,
      sourceEnd = '',
      stroke,
      targetEnd = '',
      targetCardinality,
      target,
      label,
    ] = RELATION.exec(line) ?? [];
    const [, owner, member] = MEMBER.exec(line) ?? [];
    const [, annotation, annotated] = ANNOTATION.exec(line) ?? [];

    if (declared) {
      const record = ensureRecord(records, unquoteName(declared));
      record.title = title ?? withGenerics(record.id + generic);
      if (opening) readBody(record, opening.slice(1));
    } else if (source && target) {
      // The source is looked up before the target, so new records keep their reading order.
      relations.push({
        source: ensureRecord(records, unquoteName(source)).id,
        target: ensureRecord(records, unquoteName(target)).id,
        label: optionalLabel(label),
        dashed: stroke === '..',
        sourceEnd: ENDS[sourceEnd],
        targetEnd: ENDS[targetEnd],
        sourceCardinality,
        targetCardinality,
      });
    } else if (owner && member) addMember(ensureRecord(records, unquoteName(owner)), member);
    else if (annotated) ensureRecord(records, annotated).annotation = annotation;
  }

  if (records.size === 0) throw new Error('The class diagram has no classes');
  return { direction, records: [...records.values()], relations };
}
