import { isRecord } from '@ostral/core/json/is-record';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { projectOstralUserPresentation } from './entry-extensions';

const LOCAL_SDK_TRANSCRIPT_CONVERGENCE_SIGNATURE_VERSION = 1;

/** Tells whether a transcript read back from disk is the one last held in memory, without keeping a copy. */
export interface TranscriptConvergenceSignature {
  version: number;
  entryCount: number;
  entriesHash: string;
  lastEntryUuid?: string;
  lastEntryKind?: string;
}

/** A copy with sorted keys. Objects list index-like keys first by themselves, and the stored hashes rely on it. */
function normalizeJsonValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(normalizeJsonValue);
  if (!isRecord(value)) return value;
  const sorted: Record<string, unknown> = {};
  for (const key of Object.keys(value).sort()) sorted[key] = normalizeJsonValue(value[key]);
  return sorted;
}

interface HashState {
  high: number;
  low: number;
}

const HASH_START: HashState = { high: 0xcbf29ce4 | 0, low: 0x84222325 | 0 };

/** 64-bit FNV-1a over UTF-16 units, in 32-bit arithmetic: a BigInt per character would stall the main thread. */
export function fnv1a64(text: string, { high, low }: HashState = HASH_START): HashState {
  for (let index = 0; index < text.length; index++) {
    low ^= text.charCodeAt(index);
    // The prime is 2^40 + 0x1b3.
    const carry = ((low >>> 16) * 0x1b3 + (((low & 0xffff) * 0x1b3) >>> 16)) >>> 16;
    high = (Math.imul(high, 0x1b3) + (low << 8) + carry) | 0;
    low = Math.imul(low, 0x1b3);
  }
  return { high, low };
}

export function formatHash({ high, low }: HashState): string {
  return [high, low].map((half) => (half >>> 0).toString(16).padStart(8, '0')).join('');
}

function normalizeEntryForLocalSdkConvergence(entry: SessionEntry): SessionEntry {
  if (entry.type !== 'user' || !entry.ostral) return entry;
  return { ...entry, ostral: projectOstralUserPresentation(entry.ostral) };
}

/** Where the hash stood before and after an entry. Entries are never changed in place, so it holds for good. */
const hashedEntries = new WeakMap<SessionEntry, { from: HashState; to: HashState }>();

/** The hash of the entries' JSON. Of a transcript that has grown, only what is new is read. */
function hashEntries(entries: readonly SessionEntry[]): string {
  let state = fnv1a64('[');
  for (const [index, entry] of entries.entries()) {
    const from = state;
    const known = hashedEntries.get(entry);
    if (known && known.from.high === from.high && known.from.low === from.low) {
      state = known.to;
      continue;
    }
    const json = JSON.stringify(normalizeJsonValue(normalizeEntryForLocalSdkConvergence(entry)));
    state = fnv1a64(index > 0 ? `,${json}` : json, from);
    hashedEntries.set(entry, { from, to: state });
  }
  return formatHash(fnv1a64(']', state));
}

function entryKind(entry: SessionEntry): string {
  return entry.type === 'system' ? `system:${entry.subtype}` : entry.type;
}

export function buildLocalSdkTranscriptConvergenceSignature(
  entries: readonly SessionEntry[],
): TranscriptConvergenceSignature {
  const last = entries.at(-1);
  return {
    version: LOCAL_SDK_TRANSCRIPT_CONVERGENCE_SIGNATURE_VERSION,
    entryCount: entries.length,
    entriesHash: hashEntries(entries),
    ...(last?.uuid ? { lastEntryUuid: last.uuid } : {}),
    ...(last ? { lastEntryKind: entryKind(last) } : {}),
  };
}

const SIGNATURE_KEYS = ['version', 'entryCount', 'entriesHash', 'lastEntryUuid', 'lastEntryKind'] as const;

/** Both signatures when they differ; nothing when they agree or none was expected. */
export function compareLocalSdkTranscriptConvergenceSignatures(
  expected: TranscriptConvergenceSignature | undefined,
  actual: TranscriptConvergenceSignature,
): { expected: TranscriptConvergenceSignature; actual: TranscriptConvergenceSignature } | undefined {
  if (!expected || SIGNATURE_KEYS.every((key) => expected[key] === actual[key])) return undefined;
  return { expected, actual };
}
