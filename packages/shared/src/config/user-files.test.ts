/*
 * Checks how the files that users may edit by hand survive mistakes, older formats and updates.
 * Each test puts raw content into a fresh config folder, calls the public reader or writer, and
 * then looks at the result, the file on disk and the copies set aside. The shared rule is that
 * unusable content is read around as far as possible and is never overwritten without a copy. The
 * icon tests at the end use a local server instead of prepared files.
 */
import { basename } from 'node:path';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { describe, expect, onTestFinished, test } from 'vitest';
import { setBundledAssetsRoot } from '../paths/bundled-assets';
import { loadWorkspaceConfig, setWorkspaceColorTheme } from '../workspaces/workspace-config';
import { inConfigDir, put, read, setAsideCopies, useFreshConfigFolder } from './config-folder.fixture';
import { getSessionDraft, setSessionDraft } from './drafts';
import { ensureToolIcons } from './ensure-config-dir';
import { downloadIcon, validateIconValue } from './icon-values';
import { listLabels, saveLabelConfig } from './labels';
import { loadAggregatedBlockedToolNames } from './permissions';
import { loadPreferences, updatePreferences } from './preferences';
import { formatPreferencesForPrompt, SENT_VIA_OSTRAL_GUIDANCE } from './preferences-text';
import { loadPresetTheme, loadPresetThemes } from './theme-files';
import { loadWorkspaceConversation, saveWorkspaceConversation } from './workspace-data';

useFreshConfigFolder();

/**
 * The trailing comma makes the whole text invalid JSON, so a plain rewrite would lose the notes.
 */
const TYPO = '{ "notes": "precious", }';

// Two kinds of mistake are covered: text that does not parse, and JSON that parses but holds a
// list where a text belongs.
test.each([
  ['preferences.json', TYPO, () => updatePreferences({ name: 'Sam' })],
  ['preferences.json', '{"name":["Samuel"]}', () => updatePreferences({ name: 'Sam' })],
  ['drafts.json', TYPO, () => setSessionDraft('s', 'text')],
  ['drafts.json', '{"drafts":{"s":["text"]}}', () => setSessionDraft('s', 'text')],
  ['ws/labels/config.json', TYPO, () => saveLabelConfig(inConfigDir('ws'), { version: 2, labels: [] })],
])('a mistake in %s does not cost its content: %s', (file, content, write) => {
  put(file, content);
  write();
  expect(setAsideCopies(file)).toEqual([content]);
});

describe('preferences', () => {
  test('migrate the retired guidance and merge the location', () => {
    // An emptied guidance text meant that the sign-off was off, so it turns into false. The
    // unknown member 'future' has to survive the rewrite.
    put('preferences.json', { communicationsGuidance: '', location: { country: 'France' }, future: 1 });
    updatePreferences({ location: { city: 'Lyon' } });
    expect(loadPreferences()).toEqual({
      sentViaOstralEnabled: false,
      location: { city: 'Lyon', country: 'France' },
      future: 1,
      updatedAt: expect.any(Number),
    });
  });

  test('a location that could not be read makes way for a new one', () => {
    // One bad city marks the whole location as malformed, because problems are gathered by
    // top-level member. The update drops it before merging; otherwise the 5 would stay beside the
    // new country and the location would still read as absent.
    put('preferences.json', { location: { city: 5 } });
    updatePreferences({ location: { country: 'Chile' } });
    expect(loadPreferences().location).toEqual({ country: 'Chile' });
  });

  const header = '## User Preferences - User has explicitly set these preferences, so adhere to them\n\n';
  // Without any preferences the guidance still appears, since the sign-off is on unless it is
  // stored as false.
  test.each([
    [null, `${header}\n### Communications\n${SENT_VIA_OSTRAL_GUIDANCE}\n`],
    [
      { sentViaOstralEnabled: false, name: 'Sam', notes: 'Hi' },
      expect.stringMatching(
        /- Name: Sam\n\n### Communications\n.*switched off.*\n\n### Notes about this user\nHi\n$/,
      ),
    ],
  ])('%j reach the prompt', (content, section) => {
    put('preferences.json', content);
    expect(formatPreferencesForPrompt()).toEqual(section);
  });
});

test('an empty text removes only that draft', () => {
  setSessionDraft('a', 'one');
  setSessionDraft('b', 'two');
  setSessionDraft('a', '');
  // 'constructor' is inherited by every plain object, so this fails if the lookup does not
  // restrict itself to the drafts' own keys.
  expect(['a', 'b', 'constructor'].map(getSessionDraft)).toEqual([null, 'two', null]);
});

test('a label file of the first version is kept beside the empty one that replaces it', () => {
  const old = '{"version":1,"labels":[{"id":"work"}]}';
  put('ws/labels/config.json', old);
  // Reading alone already replaces the old file, which is why the copy is expected without any
  // save.
  expect(listLabels(inConfigDir('ws'))).toEqual([]);
  expect(JSON.parse(read('ws/labels/config.json'))).toEqual({ version: 2, labels: [] });
  expect(setAsideCopies('ws/labels/config.json')).toEqual([old]);
});

test('malformed members of labels, workspaces and themes read as absent', () => {
  const root = inConfigDir('ws');
  // An entry without an id is dropped. The one with a bad name stays and falls back to its id,
  // 'a'.
  put('ws/labels/config.json', { version: 2, labels: [null, { id: 'a', name: 5 }, { name: 'b' }] });
  expect(listLabels(root)).toEqual([{ id: 'a', name: 'a', icon: '' }]);

  put('ws/config.json', { id: 'w', name: 5, defaults: { icon: {}, colorTheme: 'ocean' }, future: 1 });
  expect(loadWorkspaceConfig(root)).toMatchObject({ name: '', defaults: { icon: undefined } });
  // The bad name and icon make the file not fully usable, so this write keeps a copy first, yet
  // carries the unknown member over.
  setWorkspaceColorTheme(root, 'sand');
  expect(setAsideCopies('ws/config.json')).toHaveLength(1);
  expect(JSON.parse(read('ws/config.json'))).toMatchObject({ defaults: { colorTheme: 'sand' }, future: 1 });

  put('themes/odd.json', { name: {}, accent: 5, dark: { accent: [] }, info: '#00f', supportedModes: 5 });
  // Only the bad accent inside 'dark' is dropped, so an empty object remains. toEqual ignores
  // members that are undefined.
  expect(loadPresetTheme('odd')?.theme).toEqual({ dark: {}, info: '#00f' });
});

test('blocked tools come from every permissions file, even one with a mistake elsewhere', () => {
  put('ws/permissions.json', { version: 1, disallowedTools: ['Bash'] });
  put('ws/connectors/b/permissions.json', { disallowedTools: ['WebFetch', 'Bash'] });
  put('ws/connectors/a/permissions.json', { disallowedTools: ['Write'] });
  // A plain file among the connector folders must not stop the search.
  put('ws/connectors/stray-file', '');
  put('ws/sources/x/permissions.json', { disallowedTools: ['Edit'] });
  // The trailing commas make this invalid JSON, yet its tool names must still count: losing them
  // would unblock tools.
  put('ws/sources/y/permissions.json', '{ "version": "1", "disallowedTools": ["Glob", "Grep",], }');
  put('ws/sources/z/permissions.json', { disallowedTools: 'Read' });
  const blocked = loadAggregatedBlockedToolNames(inConfigDir('ws'));
  // The workspace's own file comes first, then connectors and sources by folder name. The second
  // 'Bash' is left out, and the bare text 'Read' counts as a list of one.
  expect(blocked).toEqual(['Bash', 'Write', 'WebFetch', 'Edit', 'Glob', 'Grep', 'Read']);
});

test('bundled themes and tool icons are seeded around the edits of the user', () => {
  setBundledAssetsRoot(inConfigDir('app'));
  for (const id of ['default', 'broken', 'edited'])
    put(`app/resources/themes/${id}.json`, { name: `Z ${id}`, accent: '#000' });
  // The user's files must be in place before the first load, because a folder is seeded only once
  // per process.
  put('themes/broken.json', '{');
  put('themes/edited.json', { name: 'apple', accent: '#fff', backgroundImage: 'sky.PNG' });
  put('themes/sky.PNG', 'abc');
  put('app/resources/tool-icons/a.svg', 'bundled');
  put('app/resources/tool-icons/b.svg', 'bundled');
  put('tool-icons/a.svg', 'mine');

  // The default leads by its id in spite of its name. 'apple' comes before 'Z broken' because
  // localeCompare does not put capitals first, as a comparison by character code would.
  expect(loadPresetThemes().map(({ theme }) => theme.name)).toEqual(['Z default', 'apple', 'Z broken']);
  expect(setAsideCopies('themes/broken.json')).toEqual(['{']);
  // 'YWJj' is 'abc' in base64. The media type is found although the extension is in capitals.
  expect(loadPresetTheme('edited')?.theme.backgroundImage).toBe('data:image/png;base64,YWJj');
  expect(loadPresetTheme('../themes/edited')).toBeNull();
  ensureToolIcons();
  expect([read('tool-icons/a.svg'), read('tool-icons/b.svg')]).toEqual(['mine', 'bundled']);
});

test('a conversation is saved without the tool input that cannot be serialised', () => {
  const cyclic: Record<string, unknown> = {};
  // JSON.stringify throws on a cycle, which without special handling would cost the whole
  // conversation and not just this input.
  cyclic.self = cyclic;
  saveWorkspaceConversation('w', [{ toolInput: cyclic }, { text: 'kept' }], null);
  expect(loadWorkspaceConversation('w')?.messages).toEqual([
    { toolInput: { error: '[non-serializable input]' } },
    { text: 'kept' },
  ]);
});

describe('icons', () => {
  test('are an emoji or a web address', () => {
    const values = [' 🚀 ', 'https://example.com/i.png', '<svg/>', './icon.png', 'rocket', 5];
    // Refused values come back as null or undefined and drop out of the list, so only the trimmed
    // emoji and the web address remain.
    expect(values.flatMap((value) => validateIconValue(value) ?? [])).toEqual([
      '🚀',
      'https://example.com/i.png',
    ]);
  });

  // A known image type decides the extension, with its parameters ignored. Otherwise the path
  // does, with JPEG saved as jpg, and svg is used when neither helps. A failed status or a body of
  // 3,000,000 bytes saves nothing.
  test.each([
    [200, 'image/webp; charset=utf-8', '/a.png', 'icon.webp'],
    [200, 'application/octet-stream', '/a.JPEG', 'icon.jpg'],
    [200, 'text/plain', '/a', 'icon.svg'],
    [404, 'image/png', '/a.png', undefined],
    [200, 'image/png', '/huge.png', undefined],
  ])('answered with %i %s from %s are saved as %s', async (status, type, path, name) => {
    const server = await startLoopbackServer(({ url }, response) =>
      response
        .writeHead(status, { 'content-type': type })
        .end(url === '/huge.png' ? Buffer.alloc(3_000_000) : 'x'),
    );
    // Registered before the download, so the server is closed even when an expectation fails.
    onTestFinished(() => server.close());
    const saved = await downloadIcon(tempDir(), server.url + path);
    expect(saved && basename(saved)).toBe(name);
  });
});
