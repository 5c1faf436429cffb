/*
 * Runs both legacy migrations on files in temporary folders and checks what reaches the sidecar,
 * the session list, the journal and the display fallback. The first two tests never call a
 * migration themselves: they list the sessions and so also check that listing sets it off. The
 * last one calls the JSONL migration directly to see its status.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { writeRecords } from '../entries.fixture';
import { getLegacySessionFilePath, getSessionPath } from '../session-paths';
import { readOstralSidecar } from '../sidecar';
import { listSessions } from '../storage';
import { readLegacyTranscriptDisplayFallback } from './display-fallback';
import { migrateLegacySessionJsonl } from './jsonl-migration';

/**
 * Gives one status for each journal line, so the length of the list also tells how often session
 * "s" was migrated.
 */
const journalOf = (root: string) =>
  readFileSync(join(getSessionPath(root, 's'), 'session.migrations.jsonl'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line).status);

test('an older record is migrated once', () => {
  const root = tempDir();
  writeRecords(join(getSessionPath(root, 's'), 'session.record.json'), {
    customTitle: 'Old',
    tokenUsage: { inputTokens: 1, contextWindow: 9 },
  });
  // This call migrates. The next one must find the sidecar and add no second journal line.
  listSessions(root);
  const [session] = listSessions(root);
  expect([session?.name, session?.tokenUsage, journalOf(root)]).toEqual([
    'Old',
    { inputTokens: 1 },
    ['migrated'],
  ]);
});

test('a legacy transcript gives its header, queue and interruptions to the sidecar, and can still be shown', () => {
  const root = tempDir();
  const sessionDir = getSessionPath(root, 's');
  // The second text takes 18,000 bytes in UTF-8, more than two reads of 8192, so the header has to
  // be put together from several parts.
  const pendingInputs = [
    { content: 'hi', storedAttachments: [{ name: 'a', storedPath: '{{SESSION_PATH}}/a' }] },
    { content: 'Ü'.repeat(9000) },
  ];
  // The line that is no object must be skipped without harm to its neighbours. The interruption
  // stands between t1 and t2 and must anchor on the earlier one.
  writeRecords(
    getLegacySessionFilePath(root, 's'),
    { id: 's', name: 'Old', sdkSessionId: 'E', pendingInputs },
    { id: 'm1', type: 'tool', toolUseId: 't1', toolName: 'Read', toolResult: 'ok' },
    'not a message',
    { id: 'm2', type: 'info', content: 'Response interrupted' },
    { id: 'm3', type: 'tool', toolUseId: 't2', toolName: 'Read', toolStatus: 'executing' },
  );
  expect(listSessions(root)).toMatchObject([{ name: 'Old', sdkSessionId: 'E' }]);
  const sidecar = readOstralSidecar(root, 's');
  expect(sidecar).toMatchObject({
    pendingInputs: [
      {
        priority: 'next',
        content: [
          { text: 'hi' },
          { text: `[Attached file: a]\n[Stored at: ${sessionDir.replaceAll('\\', '/')}/a]` },
        ],
      },
      { content: [{ text: 'Ü'.repeat(9000) }] },
    ],
    ostralTranscriptInsertions: [{ anchor: { toolUseId: 't1', placement: 'after' }, entry: { uuid: 'm2' } }],
  });
  const fallback = readLegacyTranscriptDisplayFallback(sessionDir, sidecar);
  // The finished call gives two rows, the call and its result. The one still executing gives only
  // its call.
  expect(fallback?.entries.map(({ uuid }) => uuid)).toEqual(['m1:tool_use', 'm1', 'm2', 'm3:tool_use']);
  // A sidecar bound to another engine session must not get this transcript.
  expect(
    readLegacyTranscriptDisplayFallback(sessionDir, { ...sidecar!, sdkSessionId: 'other' }),
  ).toBeUndefined();
});

test('a header without an engine session leaves the session unlisted', () => {
  const root = tempDir();
  writeRecords(getLegacySessionFilePath(root, 's'), { id: 's' });
  expect([migrateLegacySessionJsonl(root, 's').status, listSessions(root)]).toEqual([
    'missing_sdk_binding',
    [],
  ]);
});
