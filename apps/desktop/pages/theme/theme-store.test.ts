/*
 * Runs the real theme store against a fake bridge and checks what reaches the document, the page
 * storage and the store itself. `start` resets the store, connects the bus and calls `init`, so
 * each test begins with it. Replies arrive asynchronously, which is why the tests poll, or let a
 * timer pass, before they check.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { ThemeState } from '@ostral/contract/resources/theme';
import type { PresetTheme } from '@ostral/core/themes/theme';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue } from '../storage/stored-value';
import { crossWindowBus } from './cross-window-bus';
import { useThemeStore } from './theme-store';

const root = document.documentElement;
const overrides = () => document.getElementById('tarnovel-theme-overrides')?.textContent;

/**
 * `saved` overrides the default saved state. `presets` maps theme ids to presets, or to promises
 * with which a test can hold a reply back.
 */
function start(saved: Partial<ThemeState>, presets: Record<string, PresetTheme | Promise<PresetTheme>>) {
  const state: ThemeState = {
    mode: 'light',
    colorTheme: 'default',
    font: 'system',
    systemDark: false,
    workspaceThemes: {},
    ...saved,
  };
  const onResourceInvalidated = vi.fn();
  let refusal: string | undefined;
  installBridge({
    onResourceInvalidated,
    onSystemThemeChange: () => () => {},
    getSystemTheme: async () => false,
    async ipc(request) {
      // Only updates are refused, so the reload after a failed save still gets an answer.
      if (request.type === 'resource' && request.op === 'update' && refusal) return fail('internal', refusal);
      // An accepted update leaves `state` as it was. The list is a copy, so that a later
      // `changeElsewhere` does not alter a reply already given.
      if (request.type === 'resource') return ok(request.op === 'list' ? { ...state } : null);
      // `theme.getApp` also ends up here. It names no `themeId`, so it finds no preset and is
      // answered with null.
      const theme = await presets[Object(request.params).themeId];
      return ok(theme ? { theme } : null);
    },
  });
  // The tests share one store object, and a preset or preview of the test before would otherwise
  // carry over.
  useThemeStore.setState(useThemeStore.getInitialState());
  crossWindowBus.init();
  // `init` returns its own clean-up; without it, the subscriptions of a finished test would go on
  // painting the shared document.
  onTestFinished(useThemeStore.getState().init());
  return {
    refuseChanges() {
      refusal = 'The disk is full';
    },
    changeElsewhere(change: Partial<ThemeState>) {
      Object.assign(state, change);
      onResourceInvalidated.mock.lastCall?.[0]('theme');
    },
  };
}

test("another window's change reaches this page and its start-up copy", async () => {
  const { changeElsewhere } = start({}, { night: { background: '#001122', supportedModes: ['dark'] } });
  changeElsewhere({ colorTheme: 'night', font: 'inter' });
  await expect.poll(() => overrides()).toContain('--background: #001122');
  expect(root.className).toBe('dark');
  // The mode is still light, which the dark-only preset does not list, hence the mismatch mark.
  expect({ ...root.dataset }).toMatchObject({ theme: 'night', font: 'inter', themeMismatch: 'true' });
  expect(useThemeStore.getState().codeTheme).toBe('github-dark');
  expect(readStoredValue(storageKeys.theme, {})).toEqual({
    mode: 'light',
    colorTheme: 'night',
    font: 'inter',
  });
});

test('a dark theme stays dark while its file has a typo', async () => {
  const presets: Record<string, PresetTheme> = { night: { background: '#001122', supportedModes: ['dark'] } };
  const { changeElsewhere } = start({ colorTheme: 'night' }, presets);
  await expect.poll(() => root.className).toBe('dark');
  // From here on the preset request is answered with null.
  delete presets.night;
  changeElsewhere({});
  // Lets the replies settle first, since the check below would also pass if it ran before they
  // came.
  await new Promise((resolve) => setTimeout(resolve));
  expect(overrides()).toContain('--background: #001122');
  expect(root.className).toBe('dark');
});

test('a preview wins over the workspace theme, and its late preset is dropped once it is cleared', async () => {
  const slow = Promise.withResolvers<PresetTheme>();
  start(
    { colorTheme: 'app', workspaceThemes: { w1: 'hills' } },
    { slow: slow.promise, hills: { mode: 'scenic', backgroundImage: 'hills.png' } },
  );
  const { setActiveWorkspaceId, setPreviewColorTheme } = useThemeStore.getState();
  setActiveWorkspaceId('w1');
  await expect.poll(() => root.dataset.scenic).toBe('true');

  setPreviewColorTheme('slow');
  // The attribute follows the chosen id at once, while its preset is still on the way.
  expect(root.dataset.theme).toBe('slow');
  setPreviewColorTheme(null);
  await new Promise((resolve) => setTimeout(resolve));
  slow.resolve({ background: '#ff0000' });
  await new Promise((resolve) => setTimeout(resolve));
  // When the slow preset arrived, the effective theme was `hills` again, so its id no longer
  // matched.
  expect(overrides()).not.toContain('#ff0000');
  expect(root.style.getPropertyValue('--background-image')).toBe('url("hills.png")');
});

test('a choice made while the saved preferences load is not undone by them', async () => {
  start({ mode: 'light' }, {});
  // `init` has already asked for the saved preferences, so this choice falls between the request
  // and its reply.
  useThemeStore.getState().setMode('dark');
  await new Promise((resolve) => setTimeout(resolve));
  expect(root.className).toBe('dark');
});

test('a choice that could not be saved does not stay', async () => {
  const { refuseChanges } = start({ mode: 'light' }, {});
  await expect.poll(() => root.className).toBe('light');
  refuseChanges();
  useThemeStore.getState().setMode('dark');
  // The choice shows before the save is answered; the refusal then triggers a reload, which brings
  // light back.
  expect(root.className).toBe('dark');
  await expect.poll(() => root.className).toBe('light');
});
