/*
 * Checks that the engine's rows and what the sidecar keeps add up to the transcript that was live.
 * Most tests build insertions from a live list, apply them to the rows that the engine is supposed
 * to have stored, and compare the order. The stored rows differ from the live ones on purpose: a
 * message is missing, a reply came late, or a result was made up. The last test pins the hash
 * itself.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { assistantEntry, noticeEntry, userEntry } from '../entries.fixture';
import { buildLocalSdkTranscriptConvergenceSignature, fnv1a64, formatHash } from './convergence-signature';
import { buildOstralTranscriptExtensions } from './entry-extensions';
import { buildSessionFileRefOverrides } from './file-ref-overrides';
import { hydrateForkedTranscript } from './forked-transcript';
import { hydrateOstralTranscript } from './hydrate-transcript';
import { applyOstralTranscriptInsertions, buildOstralTranscriptInsertions } from './insertions';

const uuids = (entries: SessionEntry[]) => entries.map(({ uuid }) => uuid);
const work = (filePath: string, originalPath?: string) =>
  assistantEntry('a', [
    {
      type: 'tool_use',
      id: 't',
      name: 'mcp__session__present_work_result',
      input: { filePath, ...(originalPath && { originalPath }) },
    },
  ]);

test('what the sidecar keeps restores the transcript from the engine rows', () => {
  const user = { ...userEntry('u', 'hi'), ostral: { internal: true as const } };
  const unsent = { ...userEntry('unsent', 'Never mind'), isUnsent: true };
  const nested = { ...userEntry('nested', 'Look there'), parent_tool_use_id: 't' };
  const live = [
    noticeEntry('n1'),
    user,
    noticeEntry('n2'),
    unsent,
    work('data/x.csv', '/mnt/x.csv'),
    noticeEntry('n3'),
  ];
  // The nested row goes in just before n3. It belongs to a sub-agent's transcript, so n3 must
  // still be anchored to 'a' and not to it.
  const sidecar = {
    sidecarVersion: 1,
    sessionId: 's',
    entryExtensionsByUuid: buildOstralTranscriptExtensions(live),
    ostralTranscriptInsertions: buildOstralTranscriptInsertions(live.toSpliced(-1, 0, nested)),
    sessionFileRefsByToolUseId: buildSessionFileRefOverrides(live),
  };
  expect(hydrateOstralTranscript([userEntry('u', 'hi'), work('/mnt/x.csv')], sidecar)).toEqual(live);
});

test('places rows by tool call, orphans last, and none twice', () => {
  const rows = [work('x'), userEntry('r', [{ type: 'tool_result', tool_use_id: 't' }]), noticeEntry('shown')];
  // These insertions have no nextUuid, as in older sidecars. The call 't' is in rows 0 and 1:
  // 'before' takes the first and lands at 0, 'after' takes the last and lands at 2. The orphan
  // goes to the end, and 'shown' is already there.
  const placed = applyOstralTranscriptInsertions(rows, [
    { anchor: { uuid: 'gone', placement: 'after' }, entry: noticeEntry('orphan') },
    { anchor: { toolUseId: 't', placement: 'after' }, entry: noticeEntry('after') },
    { anchor: { toolUseId: 't', placement: 'before' }, entry: noticeEntry('before') },
    { anchor: { uuid: 'a', placement: 'after' }, entry: noticeEntry('shown') },
  ]);
  expect(uuids(placed)).toEqual(['before', 'a', 'r', 'after', 'shown', 'orphan']);
});

test('what followed a message that the engine took up unseen stays behind it', () => {
  const answer = assistantEntry('a', 'Yes');
  const message = userEntry('u', 'And?');
  const live = [answer, { ...message, isUnsent: true }, noticeEntry('stopped')];
  // The notice is anchored after 'a', which alone would put it at place 1, above the message.
  // Finding the message at index 1 raises the earliest place to 2.
  const placed = applyOstralTranscriptInsertions([answer, message], buildOstralTranscriptInsertions(live));
  expect(placed).toEqual([answer, message, noticeEntry('stopped')]);
});

test('a message that the engine took up but never wrote down stays in its place', () => {
  const [answered, cut, next] = ['u1', 'u2', 'u3'].map((uuid) => userEntry(uuid, 'Hi'));
  const live = [answered!, assistantEntry('a1', 'Yes'), cut!, next!, assistantEntry('a3', 'Yes')];
  // With all five rows u3 is answered; with four it is at risk as well and gets an insertion,
  // which is skipped because the engine has the row.
  for (const end of [live.length, 4]) {
    const insertions = buildOstralTranscriptInsertions(live.slice(0, end));
    const stored = live.slice(0, end).filter((entry) => entry !== cut);
    const restored = applyOstralTranscriptInsertions(stored, insertions);
    expect(restored).toEqual(live.slice(0, end).with(2, { ...cut!, isUnsent: true }));
  }
});

test('a result that the engine has lost stays in place of the one that it makes up', () => {
  const resultOf = (uuid: string, content: string) =>
    userEntry(uuid, [{ type: 'tool_result', tool_use_id: 't', content }]);
  const [asked, call, next] = [userEntry('u1', 'Look'), work('x'), userEntry('u2', 'And?')];
  const kept = { ...resultOf('r', 'Found it'), isKept: true };
  const insertions = buildOstralTranscriptInsertions([asked, call, kept]);
  const stored = [asked, call, resultOf('made up', 'Unknown'), next];
  // The made-up result answers the same call 't' under another uuid, so it is dropped and the kept
  // one goes right below the call.
  expect(applyOstralTranscriptInsertions(stored, insertions)).toEqual([asked, call, kept, next]);
  const written = stored.with(2, resultOf('r', 'Found it'));
  // Once the engine has the result under its own uuid, its row stands and the kept copy is not
  // added.
  expect(applyOstralTranscriptInsertions(written, insertions)).toEqual(written);
});

test('a fork has the end of a background command, wherever the engine wrote it down', () => {
  const end = (uuid: string): SessionEntry => ({
    type: 'system',
    subtype: 'task_notification',
    taskId: '7',
    uuid,
    session_id: 's',
  });
  const [asked, answer] = [userEntry('u1', 'Look'), assistantEntry('a1', 'Done.')];
  const original = [asked, end('live'), answer, userEntry('u2', 'Later')];
  // The copy ends at a1, so u2 is left out. No copied row reports task 7, so the live one is
  // marked as kept and goes between u1 and a1.
  const fork = hydrateForkedTranscript([asked, answer], original);
  expect(uuids(fork)).toEqual(['u1', 'live', 'a1']);
  const reopened = applyOstralTranscriptInsertions([asked, answer], buildOstralTranscriptInsertions(fork));
  expect(reopened).toEqual(fork);
  // Here the copy has its own end of task 7, and the live one must not appear beside it.
  expect(uuids(hydrateForkedTranscript([asked, end('own'), answer], original))).toEqual(['u1', 'own', 'a1']);
});

test('a message that the engine never had goes below the reply that it was finishing', () => {
  const [heard, reply] = [userEntry('u1', 'Tell'), assistantEntry('a1', 'Done.')];
  const unheard = { ...userEntry('u2', 'Stop that'), isUnsent: true };
  const insertions = buildOstralTranscriptInsertions([heard, unheard, noticeEntry('card')]);
  const placed = applyOstralTranscriptInsertions([heard, reply], insertions);
  // With a null nextUuid the message goes to the end, place 2, below the late reply. The card
  // alone would go to place 1, but may not pass above the message.
  expect(uuids(placed)).toEqual(['u1', 'a1', 'u2', 'card']);
});

test('a row that stood ahead of everything stays there when its neighbour is gone', () => {
  const [command, next] = [{ ...userEntry('u1', '/compact'), isUnsent: true }, userEntry('u2', 'Hi')];
  const insertions = buildOstralTranscriptInsertions([command, assistantEntry('a1', 'Nothing to do')]);
  // The command is anchored before a1. When that row is missing, a 'before' anchor falls back to
  // the top, whereas an 'after' anchor would fall to the end.
  expect(applyOstralTranscriptInsertions([next], insertions)).toEqual([command, next]);
});

test('a reply that the engine finished just as it was stopped stays above the word of the stop', () => {
  const [first, second] = [userEntry('u1', 'Tell'), userEntry('u2', 'Go on')];
  const stopped = (uuid: string) => ({
    ...noticeEntry(uuid),
    actions: [{ key: 'r', label: 'Retry', action: 'retry' }],
  });
  const late = (uuid: string) => assistantEntry(uuid, 'Done.');
  const card = noticeEntry('card');
  const stored = [first, late('a1'), second, late('a2')];
  const expected = ['u1', 'a1', 'stop1', 'card', 'u2', 'a2', 'stop2'];
  // When u2 is unsent, the first stop has no nextUuid to go by. Its place then comes from u2
  // itself, which the engine has at index 2.
  for (const isUnsent of [false, true]) {
    const live = [first, stopped('stop1'), card, { ...second, isUnsent }, stopped('stop2')];
    const insertions = structuredClone(buildOstralTranscriptInsertions(live));
    expect(uuids(applyOstralTranscriptInsertions(stored, insertions))).toEqual(expected);
  }
});

test('the hash is the one that stored sidecars hold', () => {
  // A change in these values would make every stored signature differ from a newly built one.
  expect(['abc', 'é', '[]'].map((text) => formatHash(fnv1a64(text)))).toEqual([
    'e71fa2190541574b',
    'af64644c8602d3a4',
    '09612b07b5ecb5a5',
  ]);
  const row = JSON.parse(
    '{"uuid":"u1","type":"user","message":{"role":"user","content":[{"type":"text","text":"hi"}]}}',
  );
  expect(buildLocalSdkTranscriptConvergenceSignature([row])).toEqual({
    version: 1,
    entryCount: 1,
    entriesHash: '0b1f6fe5ea2bcb0d',
    lastEntryUuid: 'u1',
    lastEntryKind: 'user',
  });
  // The row was hashed above as the first entry. Here it follows n1, so its cached state must not
  // be reused; the clones have no cached state to compare with.
  const grown = [noticeEntry('n1'), row, noticeEntry('n2')];
  expect(buildLocalSdkTranscriptConvergenceSignature(grown)).toEqual(
    buildLocalSdkTranscriptConvergenceSignature(structuredClone(grown)),
  );

  const text = '漢字😀\uffff'.repeat(500);
  let expected = 14695981039346656037n;
  // Splitting on '' gives UTF-16 units, the same that fnv1a64 reads. Spreading the string would
  // join the emoji's two halves and give another hash.
  for (const unit of text.split(''))
    expected = BigInt.asUintN(64, (expected ^ BigInt(unit.charCodeAt(0))) * 1099511628211n);
  expect(formatHash(fnv1a64(text))).toBe(expected.toString(16).padStart(16, '0'));
});
