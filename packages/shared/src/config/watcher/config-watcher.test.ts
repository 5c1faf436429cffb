/*
 * Runs the watcher against real files in a fresh configuration folder. Each test starts a watcher,
 * writes or removes files, and polls until the callbacks have been called as expected. Events
 * arrive asynchronously and are debounced, so nothing can be asserted right after a write.
 */
import { rmSync } from 'node:fs';
import { setImmediate } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { connection, inConfigDir, put, putConfig, useFreshConfigFolder } from '../config-folder.fixture';
import { saveLabelConfig } from '../labels';
import type { ConfigWatcherCallbacks } from './callbacks';
import { createConfigWatcher } from './config-watcher';

useFreshConfigFolder();

/**
 * Retries the check until it passes. The long limit matters only for a slow machine or a failing
 * test.
 */
const eventually = (check: () => void) => vi.waitFor(check, { timeout: 60_000 });
const skillFile = (description: string) => `---\nname: Demo\ndescription: ${description}\n---\nDo it.\n`;

/**
 * Returns the callbacks with their own type, so that a test can still read the mocks it passed in.
 * The watcher stops when the test ends, even if the test fails.
 */
function startWatching<Callbacks extends ConfigWatcherCallbacks>(callbacks: Callbacks): Callbacks {
  const watcher = createConfigWatcher('ws', callbacks);
  onTestFinished(() => watcher.stop());
  return callbacks;
}

test('reports a burst of edits once, connections only when they differ, and a typo as invalid', async () => {
  putConfig({ llmConnections: [connection('a')] });
  const seen = startWatching({
    onConfigChange: vi.fn(),
    onLlmConnectionsChange: vi.fn(),
    onValidationError: vi.fn(),
  });

  // The loop never yields to the event loop, so no timer can fire between the writes, and only the
  // last zoom level is reported.
  for (const zoomLevel of [1, 2, 3]) putConfig({ llmConnections: [connection('a')], zoomLevel });
  await eventually(() =>
    expect(seen.onConfigChange).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ zoomLevel: 3 })),
  );
  // This needs no wait: the connections callback would have run in the same handler, straight
  // after `onConfigChange`.
  expect(seen.onLlmConnectionsChange).not.toHaveBeenCalled();

  putConfig({ llmConnections: [] });
  await eventually(() => expect(seen.onLlmConnectionsChange).toHaveBeenCalledWith([]));

  put('config.json', '{');
  await eventually(() =>
    expect(seen.onValidationError).toHaveBeenCalledWith(
      'config.json',
      expect.objectContaining({ valid: false }),
    ),
  );
  // The two calls are the burst and the emptied list of connections; the broken file stopped at
  // validation.
  expect(seen.onConfigChange).toHaveBeenCalledTimes(2);
});

test('watches the settings even when the folder of the workspace cannot be made', async () => {
  putConfig();
  // A plain file stands where a parent folder is needed, so creating the workspace folder below it
  // fails.
  put('a-file', '');
  const onConfigChange = vi.fn();
  const watcher = createConfigWatcher(inConfigDir('a-file', 'below'), { onConfigChange });
  onTestFinished(() => watcher.stop());
  putConfig({ zoomLevel: 2 });
  await eventually(() => expect(onConfigChange).toHaveBeenCalled());
});

test('follows a skill from its creation through an edit to its removal', async () => {
  const { onSkillChange, onSkillsListChange } = startWatching({
    onSkillChange: vi.fn(),
    onSkillsListChange: vi.fn(),
  });

  for (const description of ['first', 'second']) {
    put('workspaces/ws/skills/demo/SKILL.md', skillFile(description));
    await eventually(() =>
      expect(onSkillChange.mock.lastCall).toMatchObject(['demo', { metadata: { description } }]),
    );
  }
  rmSync(inConfigDir('workspaces/ws/skills/demo'), { recursive: true });
  await eventually(() => {
    expect(onSkillChange).toHaveBeenLastCalledWith('demo', null);
    expect(onSkillsListChange).toHaveBeenLastCalledWith([]);
  });
});

test('sees files in folders made after the start, and files replaced again and again', async () => {
  const seen = startWatching({ onSessionSidecarChange: vi.fn(), onLabelConfigChange: vi.fn() });

  put('workspaces/ws/sessions/abc/session.ostral.json', { id: 'abc', name: 'Chat' });
  await eventually(() =>
    expect(seen.onSessionSidecarChange.mock.lastCall).toMatchObject(['abc', { name: 'Chat' }]),
  );
  // Each round waits for its own call, because saves within one debounce period would merge into a
  // single report.
  for (const times of [1, 2, 3]) {
    saveLabelConfig(inConfigDir('workspaces/ws'), { version: 2, labels: [] });
    await eventually(() => expect(seen.onLabelConfigChange).toHaveBeenCalledTimes(times));
  }
});

test('reports edited and removed themes', async () => {
  // Written before the start, so that the first scan knows the theme. The removal of an unknown
  // theme is not reported.
  put('themes/ocean.json', { name: 'Ocean', accent: '#00f' });
  const seen = startWatching({ onAppThemeChange: vi.fn(), onPresetThemeChange: vi.fn() });

  put('theme.json', { accent: '#f00' });
  rmSync(inConfigDir('themes/ocean.json'));
  await eventually(() => {
    expect(seen.onAppThemeChange).toHaveBeenCalledWith({ accent: '#f00' });
    expect(seen.onPresetThemeChange).toHaveBeenCalledWith('ocean', null);
  });
});

test('watches every one of more folders than it opens at a time', async () => {
  // On Linux folders are opened in batches of 100, so 130 skills need a second batch.
  const slugs = Array.from({ length: 130 }, (_, index) => `skill-${index}`);
  const write = (slug: string, text: string) => put(`workspaces/ws/skills/${slug}/SKILL.md`, skillFile(text));
  for (const slug of slugs) write(slug, 'first');
  const changed = new Set<string>();
  startWatching({ onSkillChange: (slug) => void changed.add(slug) });
  // The second batch was queued with `setImmediate` during the start, ahead of this one, so it has
  // run once this resolves.
  await setImmediate();

  for (const slug of slugs) write(slug, 'second');
  await eventually(() => expect(changed.size).toBe(slugs.length));
});
