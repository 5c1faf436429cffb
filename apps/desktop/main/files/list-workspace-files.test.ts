/*
 * These tests write sessions to a temporary workspace, each as a transcript with a sidecar beside
 * it, and check what the two listing functions make of them. Most of them turn on time: the
 * position of a call in its list decides its timestamp, and the sidecar's stamp decides whether a
 * cached transcript is read again. Writing a session a second time without a new stamp therefore
 * imitates activity that the cache cannot see.
 */
import { join } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { type OstralSidecar, writeOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { writeEngineTranscript } from '../sessions/store/store.fixture';
import { listSessionFiles, listWorkspaceFiles } from './list-workspace-files';

/**
 * A tool result with exactly this text is written as an error, which makes its call a refused one.
 */
const REFUSAL = 'No';
const PRESENT = 'mcp__session__present_work_result';

/**
 * The sidecar names the transcript that was just written, so a second call for the same session
 * gives it new contents. Unless members say otherwise, its stamp stays at 1.
 */
function putSession(
  root: string,
  sessionId: string,
  calls: Array<[name: string, input: Record<string, unknown>, result?: string]>,
  members: Partial<OstralSidecar> = {},
  messages: SessionEntry[] = [],
) {
  const sdkCwd = getSessionPath(root, sessionId);
  // The index gives each call its id and its time: the sixth call is t5, at 1005 ms. Later calls
  // therefore count as newer.
  const rows = calls.map(([name, input], index) => ({
    ...assistantEntry(`a${index}`, [{ type: 'tool_use', id: `t${index}`, name, input }]),
    timestamp: new Date(1000 + index).toISOString(),
  }));
  // A call without a result text gets no result entry. Results follow after all the calls and are
  // matched by tool_use_id, not by position.
  const results = calls.flatMap(([_name, _input, content], index) =>
    content
      ? userEntry(`u${index}`, [
          { type: 'tool_result', tool_use_id: `t${index}`, content, is_error: content === REFUSAL },
        ])
      : [],
  );
  const sdkSessionId = writeEngineTranscript(sdkCwd, [...messages, ...rows, ...results]);
  writeOstralSidecar(root, sessionId, {
    sidecarVersion: 1,
    sessionId,
    sdkSessionId,
    sdkCwd,
    createdAt: 1,
    lastUsedAt: 1,
    ...members,
  });
}

test('lists attachments, deliverables and work results once each, newest first', async () => {
  const root = tempDir();
  const report = join(getSessionPath(root, 's1'), 'downloads/report.pdf');
  const attachments = [
    {
      id: '1',
      type: 'text' as const,
      name: 'brief.txt',
      mimeType: 'text/plain',
      size: 3,
      storedPath: '/brief.txt',
      originalPath: '/clients/berg/brief.txt',
    },
  ];
  // The calls run from t0 to t10. The report is named by an absolute path, a relative one and one
  // with "./", and has to come out as one file. The attachment hangs on the key "u", which matches
  // no entry, so no message dates it.
  putSession(
    root,
    's1',
    [
      ['Write', { file_path: '/work/leads.csv' }],
      ['Write', { file_path: '/work/script.py' }],
      ['Edit', { file_path: '/work/leads.csv' }],
      [PRESENT, { filePath: report, title: 'Draft' }],
      [PRESENT, { filePath: 'downloads/report.pdf', title: 'Report' }],
      [PRESENT, { url: 'https://www.example.com/doc' }],
      ['Edit', { file_path: './downloads/report.pdf' }],
      ['Write', { file_path: '/work/refused.csv' }, REFUSAL],
      [PRESENT, { filePath: '/work/missing.csv' }, REFUSAL],
      [PRESENT, { filePath: 'downloads/plan.pdf', originalPath: '/clients/berg/plan.pdf' }],
      [PRESENT, { filePath: 'downloads/plan-2.pdf', originalPath: '/clients/berg/plan.pdf' }],
    ],
    { isArchived: true, entryExtensionsByUuid: { u: { ostralUserPresentation: { attachments } } } },
  );
  // Left out of the workspace's list because it is hidden, yet listed when it is asked for by its
  // id, as the last assertion shows.
  putSession(root, 'hidden', [['Write', { file_path: '/work/other.csv' }]], { hidden: true });
  // Hidden as well, but an automation started it, and that makes its files show up.
  const run = { hidden: true, triggeredBy: { automationId: 'monthly' } };
  putSession(root, 'run', [['Write', { file_path: '/work/closing.csv' }]], run);
  // The first path lies in the memory folder and is filtered out for a heartbeat session; the
  // second lies elsewhere and stays.
  const writes = [join(getMemoryDir(), 'heartbeat.md'), '/work/briefing.md'].map(
    (path): [string, Record<string, unknown>] => ['Write', { file_path: path }],
  );
  putSession(root, 'heartbeat', writes, { hidden: true, label: 'heartbeat' });

  // Newest first: the plan was handed over twice from one original and keeps the later copy,
  // plan-2.pdf. The report stands below the link of t5, so the edit at t6 has not moved it up from
  // t4. The CSV file carries the id of its last edit, t2. The script and the two refused calls are
  // absent.
  expect(await listWorkspaceFiles(root)).toMatchObject([
    { name: 'plan.pdf', originalPath: '/clients/berg/plan.pdf', sessionRef: 'downloads/plan-2.pdf' },
    { id: 's1:work_result_link:t5', name: 'example.com' },
    { name: 'Report', sessionRef: 'downloads/report.pdf', storedPath: report, attachmentType: 'pdf' },
    { id: 's1:agent_write:t2', name: 'leads.csv', mimeType: 'text/csv' },
    { sessionId: 'heartbeat', name: 'briefing.md' },
    { sessionId: 'run', name: 'closing.csv' },
    { id: 's1:attached:1', source: 'attached', originalPath: '/clients/berg/brief.txt' },
  ]);
  expect(await listSessionFiles(root, 'hidden')).toMatchObject([{ name: 'other.csv' }]);
});

test('an attached file is as old as its message, however long the chat has gone on since', async () => {
  const root = tempDir();
  const messages = [2000, 4000].map((sentAt) => ({
    ...userEntry(`${sentAt}`, 'Here is the price list'),
    timestamp: new Date(sentAt).toISOString(),
  }));
  const common = { type: 'text', name: 'prices.csv', mimeType: 'text/csv', size: 3, storedPath: '' } as const;
  // Attachments are kept by the uuid of their message, and through it each one finds the time at
  // which it was sent.
  const entryExtensionsByUuid = Object.fromEntries(
    messages.map(({ uuid }) => [
      uuid,
      { ostralUserPresentation: { attachments: [{ ...common, id: uuid }] } },
    ]),
  );
  // The session's stamp of 9000 is later than both messages. If it were used as the date, both
  // files would show 9000 instead of 4000 and 2000.
  putSession(root, 's1', [], { lastMessageAt: 9000, entryExtensionsByUuid }, messages);
  expect((await listSessionFiles(root, 's1')).map(({ attachedAt }) => attachedAt)).toEqual([4000, 2000]);
});

test('pictures that were made are listed, and once when they were presented, too', async () => {
  const root = tempDir();
  const sdkCwd = getSessionPath(root, 's1');
  // The tool's result is Markdown, and the pictures are described as JSON inside a fenced block.
  const block = (spec: object) => `Done.\n\n\`\`\`image-preview\n${JSON.stringify(spec)}\n\`\`\``;
  const items = ['fox-0.png', 'fox-1.png'].map((name, index) => ({
    src: join(sdkCwd, 'data', name),
    label: `Variation ${index + 1}`,
  }));
  // The first call makes two pictures. The second has the same tool name on another server, and
  // its picture is not listed. The third presents one of the first two again, which must replace
  // its row and not add one.
  putSession(root, 's1', [
    ['mcp__session__generate_image', { prompt: 'A fox' }, block({ title: 'A fox', items })],
    ['mcp__other__generate_image', {}, block({ src: '/else.png' })],
    [PRESENT, { filePath: 'data/fox-1.png', title: 'The best' }],
  ]);
  expect(await listWorkspaceFiles(root)).toMatchObject([
    { name: 'The best', sessionRef: 'data/fox-1.png' },
    { name: 'A fox, Variation 1', storedPath: items[0]?.src, attachmentType: 'image' },
  ]);
});

test('the report of a run is marked once the next one has handed over its own in the same place', async () => {
  const root = tempDir();
  const handOver = (title: string): [string, Record<string, unknown>] => [
    PRESENT,
    { filePath: '/books/Report.xlsx', title },
  ];
  putSession(root, 'january', [handOver('January')]);
  // The extra call moves the handover to index 1, so February is dated 1001 ms and January 1000
  // ms. Without it the two would tie.
  putSession(root, 'february', [['Read', {}], handOver('February')]);
  const files = await listWorkspaceFiles(root);
  // Both rows stay, but the older one is marked, since its path now leads to the later report.
  expect(files.map(({ name, isListedAgain }) => [name, isListedAgain])).toEqual([
    ['February', undefined],
    ['January', true],
  ]);
});

test('a transcript is read again only after new activity, but a rename of the chat or its folder shows at once', async () => {
  const root = tempDir();
  // Two paths with one id stand for a folder that was renamed from the first to the second.
  const folders = ['Berg', 'Berg GmbH'].map((name) => ({ path: join(root, name), id: '1' }));
  putSession(root, 's1', [['Write', { file_path: join(root, 'Berg', 'old.md') }]]);
  await listWorkspaceFiles(root);
  // The stamp is still 1, so the cached old.md is kept and /new.md goes unseen. Title and folders
  // are taken from the sidecar on each listing, which is why the new name and place show.
  putSession(root, 's1', [['Write', { file_path: '/new.md' }]], { customTitle: 'Renamed', folders });
  expect(await listWorkspaceFiles(root)).toMatchObject([
    { storedPath: join(root, 'Berg GmbH', 'old.md'), sessionName: 'Renamed' },
  ]);
  // A stamp of 2 differs from the cached 1, and the transcript is read again.
  putSession(root, 's1', [['Write', { file_path: '/new.md' }]], { lastMessageAt: 2 });
  expect(await listWorkspaceFiles(root)).toMatchObject([{ name: 'new.md' }]);
});

test("one session's files are current even before its new activity is stored", async () => {
  const root = tempDir();
  putSession(root, 's1', [['Write', { file_path: '/other.md' }]]);
  putSession(root, 's2', []);
  expect(await listSessionFiles(root, 's2')).toEqual([]);
  // The stamp has not changed here either, but listSessionFiles drops the session's cache entry
  // before it reads.
  putSession(root, 's2', [['Write', { file_path: '/new.md' }]]);
  expect(await listSessionFiles(root, 's2')).toMatchObject([{ name: 'new.md', sessionId: 's2' }]);
});

test('what a turn has made is listed although the list was open before, and the turn was stopped', async () => {
  const root = tempDir();
  // While a turn is under way, the files are cached under stamp 0 instead of 1.
  putSession(root, 's1', [], { turnOfRun: 'now' });
  expect(await listWorkspaceFiles(root)).toEqual([]);
  // The turn is over and the stamp is 1 as before. Because 0 was cached, the comparison fails and
  // the new file is found.
  putSession(root, 's1', [['Write', { file_path: '/new.md' }]]);
  expect(await listWorkspaceFiles(root)).toMatchObject([{ name: 'new.md' }]);
});
