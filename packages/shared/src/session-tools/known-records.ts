import { isDeepStrictEqual } from 'node:util';
import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { pick } from '@ostral/core/records/pick';
import { parseDueTime } from '@ostral/core/tasks/due-time';
import { quoteName, withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { jsonForAgent } from '@ostral/core/text/time-for-agent';

type Fields = Readonly<Record<string, unknown>>;

export interface Identified {
  id: string;
}

export interface News {
  text: string;
  /** What it tells. */
  record: Identified;
}

const MAX_TOLD_LENGTH = 500;
const isShort = (value: unknown) => String(value).length <= MAX_TOLD_LENGTH;
/** The agent has not seen it before it has looked. */
const LONG_VALUE = 'new, and too long to be told here';

const ISO_TIME = /^\d{4}-\d\d-\d\dT[\d:.]+(?:Z|[+-]\d\d:\d\d)$/;

/** The user sees no difference between what is absent and what is empty, nor between a day's end here and where they were. */
function contentOf(value: unknown): unknown {
  if (typeof value === 'string' && ISO_TIME.test(value)) return parseDueTime(value);
  return Array.isArray(value) && value.length === 0 ? undefined : value || undefined;
}

const isSame = (one: unknown, other: unknown) => isDeepStrictEqual(contentOf(one), contentOf(other));

/** What changes would replace that was written since the agent saw it. An undefined change changes nothing. */
function findUnseen(seen: Fields, current: Fields, changes: Fields): Fields {
  const isUnseen = (key: string) =>
    changes[key] !== undefined && !isSame(changes[key], current[key]) && !isSame(seen[key], current[key]);
  return pick(current, Object.keys(changes).filter(isUnseen));
}

/**
 * What an agent has seen of the records that the user can change, too. As it writes over no file that has changed since it
 * read it, it changes no field and deletes no record that says something else by now: it is told what stands there first.
 */
export class KnownRecords {
  private readonly seen = new Map<string, Fields>();
  /** What this one knows only from a report of an agent that works for it, or from the summary of its own conversation. */
  private readonly reported = new Map<string, Fields>();

  /** With those of the agent that this one works for. */
  constructor(private readonly employer?: KnownRecords) {}

  show(id: string, record: object): void {
    this.seen.set(id, { ...this.seen.get(id), ...record });
    this.employer?.reported.set(id, { ...this.employer.reported.get(id), ...record });
  }

  /** The conversation was summarised, and with it all that the agent had seen. */
  summarise(): void {
    for (const [id, record] of this.seen) this.reported.set(id, { ...this.reported.get(id), ...record });
    this.seen.clear();
  }

  /** An answer from which the agent knows records. */
  recall(json: string): void {
    JSON.stringify(tryParseJson(json), (key, value: unknown) => {
      // What it was asked to confirm was not saved.
      if (key === 'proposedAutomation') return undefined;
      if (isRecord(value) && typeof value.id === 'string') this.show(value.id, value);
      return value;
    });
  }

  /** Those that it knows with this field. */
  idsWith(field: string): string[] {
    const ids = new Set([...this.reported.keys(), ...this.seen.keys()]);
    return [...ids].filter((id) => field in (this.find(id) ?? {}));
  }

  /** How these are not as the agent knows them. Once it has been told, show it the record of each. */
  findNews(records: readonly Identified[]): News[] {
    return records.flatMap((record) => {
      const known = this.find(record.id);
      const changed = Object.entries(record).filter(([key, value]) => known && !isSame(known[key], value));
      if (!known || changed.length === 0) return [];
      const told = changed.map(([key, value]) => [key, isShort(value) ? (value ?? null) : LONG_VALUE]);
      const name = quoteName(`${known.title ?? known.name}`);
      return {
        text: `${name} (${record.id}): ${withoutSpecialTags(jsonForAgent(Object.fromEntries(told)))}`,
        record: { ...Object.fromEntries(changed.filter(([, value]) => isShort(value))), id: record.id },
      };
    });
  }

  /**
   * Why the agent may not make the changes yet, or delete the record. It may once it has read the answer. That is no error where
   * it can be long: of an error the engine leaves out the middle.
   */
  refuse(id: string, record: object, changes?: object): string | undefined {
    const current: Fields = { ...record };
    const deletion = Object.fromEntries(Object.keys(current).map((key) => [key, null]));
    const unseen = findUnseen(this.seen.get(id) ?? {}, current, { ...(changes ?? deletion) });
    if (Object.keys(unseen).length === 0) return undefined;
    this.show(id, unseen);
    return `Nothing was changed yet, since this is not as you last saw it, and the user may have written it: ${withoutSpecialTags(jsonForAgent(unseen))}. Call again with only what is still to change, and keep what still holds.`;
  }

  private find(id: string): Fields | undefined {
    const [seen, reported] = [this.seen.get(id), this.reported.get(id)];
    return (seen || reported) && { ...reported, ...seen };
  }
}
