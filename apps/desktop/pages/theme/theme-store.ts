/*
 * Holds this window's theme state, saves the user's choices and keeps the document in step.
 * Changes to the base state go through `applyThemePatch`, which derives the rest; the store
 * subscription made in `init` then repaints the page and, if the effective theme id has changed,
 * loads its preset, which comes back as another patch. A choice shows at once and is saved
 * afterwards, and a failed save reloads what is stored. Before `init` nothing is painted, loaded
 * or followed.
 */
import type { AppThemePreferences } from '@ostral/contract/resources/theme';
import { THEME_FONTS, THEME_MODES, type ThemeFont, type ThemeMode } from '@ostral/core/config/stored-config';
import { create } from 'zustand';
import { platformServices } from '../bridge-client/platform-services';
import { resource, rpc } from '../bridge-client/requests';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../storage/stored-value';
import { reportActionFailure } from '../telemetry/report-action-failure';
import { crossWindowBus } from './cross-window-bus';
import {
  deriveThemeState,
  NO_COLOR_THEME,
  type ThemeBaseState,
  type ThemeDerivedState,
} from './derive-theme-state';
import { applyDocumentTheme, computeDocumentTheme } from './document-theme';

export interface ThemeStore extends ThemeBaseState, ThemeDerivedState {
  setMode(mode: ThemeMode): void;
  setColorTheme(id: string): void;
  setFont(font: ThemeFont): void;
  /** Sets or clears the colour theme of the active workspace. */
  setWorkspaceColorTheme(id: string | null): void;
  /** Shows a colour theme ahead of every other choice, without storing it. */
  setPreviewColorTheme(id: string | null): void;
  setActiveWorkspaceId(id: string | null): void;
  /** Starts the first loads and every subscription, and returns what ends them. */
  init(): () => void;
}

const DARK_QUERY = '(prefers-color-scheme: dark)';

/**
 * Replaces an unknown mode or font, or a missing colour theme, with its default. Only the three
 * preference keys come out, so it can be given the whole store state and nothing else gets stored.
 */
function withDefaults({ mode, colorTheme, font }: Partial<AppThemePreferences>): AppThemePreferences {
  return {
    mode: THEME_MODES.find((known) => known === mode) ?? 'system',
    colorTheme: colorTheme || NO_COLOR_THEME,
    font: THEME_FONTS.find((known) => known === font) ?? 'system',
  };
}

/**
 * The handler returns undefined, so a request caught with it resolves to undefined instead of
 * rejecting.
 */
function warn(what: string) {
  return (error: unknown) => console.warn(`[ThemeStore] ${what}:`, error);
}

function reportUnsavedTheme(error: unknown): void {
  reportActionFailure('Failed to save theme', 'theme_save_failed', error, 'Could not save the theme');
}

export const useThemeStore = create<ThemeStore>()((set, get, store) => {
  /** Counts the user's choices in this window, so that a reply from before the latest one cannot undo it. */
  let choices = 0;

  // Derives from the merged state, because the patch alone lacks most inputs. Both parts go into
  // one `set`, so that no subscriber sees new preferences beside old derived values.
  function applyThemePatch(patch: Partial<ThemeBaseState>): void {
    set((state) => ({ ...patch, ...deriveThemeState({ ...state, ...patch }) }));
  }

  /** Page storage is the copy that the next page load starts from, before the main process answers. */
  function applyPreferences(preferences: Partial<AppThemePreferences>): void {
    applyThemePatch(preferences);
    // Read after the patch, so that a change of `font` alone still stores the mode and colour
    // theme with it.
    writeStoredValue(storageKeys.theme, withDefaults(get()));
  }

  function setAppThemePreference(preferences: Partial<AppThemePreferences>): void {
    // Raised before anything else, so that a list request already under way is recognised as
    // outdated.
    choices += 1;
    applyPreferences(preferences);
    resource('theme', 'update', { scope: 'app', preferences }).catch(async (error: unknown) => {
      reportUnsavedTheme(error);
      // Brings back the stored preferences, unless the user makes another choice while this reload
      // runs.
      await loadPreferences().catch(warn('Failed to load theme preferences'));
    });
  }

  async function loadPreferences(): Promise<void> {
    const choicesBefore = choices;
    const saved = await resource('theme', 'list');
    // If the count was 0 at the request and `setMode` made it 1 meanwhile, the whole reply is
    // dropped.
    if (choices !== choicesBefore) return;
    // Read after the request, so that the theme belongs to the workspace active now, not the one
    // active when asking.
    const { activeWorkspaceId } = get();
    if (activeWorkspaceId)
      applyThemePatch({ workspaceColorTheme: saved.workspaceThemes[activeWorkspaceId] ?? null });
    applyPreferences(withDefaults(saved));
  }

  async function loadWorkspaceTheme(workspaceId: string): Promise<void> {
    const saved = await resource('theme', 'list').catch(warn('Failed to load workspace theme'));
    // The user may have gone to another workspace meanwhile, whose theme this reply must not
    // replace. A failed request leaves `saved` undefined, and the workspace then counts as having
    // no theme of its own.
    if (get().activeWorkspaceId === workspaceId)
      applyThemePatch({ workspaceColorTheme: saved?.workspaceThemes[workspaceId] ?? null });
  }

  async function loadAppTheme(): Promise<void> {
    applyThemePatch({ appTheme: await rpc('theme.getApp') });
  }

  // Compares the id again once the reply is in, because a slow reply for an earlier theme or a
  // cleared preview could otherwise replace the preset of the current one. Without a colour theme
  // it drops the preset at once and requests nothing.
  async function loadPresetForColorTheme(themeId: string): Promise<void> {
    if (!themeId || themeId === NO_COLOR_THEME) return applyThemePatch({ presetTheme: null });
    const preset = await rpc('theme.loadPreset', { themeId }).catch(warn('Failed to fetch preset theme'));
    // The page keeps the colours of a theme whose file is gone or has a typo, and so has to keep its light or dark side.
    if (preset && get().effectiveColorTheme === themeId) applyThemePatch({ presetTheme: preset.theme });
  }

  // Listens to both the media query and the platform's own event, and asks the platform once for
  // the current value. All three end in the same patch, so the latest answer holds.
  function followSystemAppearance(): () => void {
    const setDark = (dark: boolean) => applyThemePatch({ systemPreference: dark ? 'dark' : 'light' });
    const query = window.matchMedia(DARK_QUERY);
    const onQueryChange = (event: MediaQueryListEvent) => setDark(event.matches);
    query.addEventListener('change', onQueryChange);
    const unsubscribe = platformServices.system.onSystemThemeChange(setDark);
    platformServices.system.getSystemTheme().then(setDark, warn('Failed to get system theme'));
    return () => {
      query.removeEventListener('change', onQueryChange);
      unsubscribe();
    };
  }

  // Built without waiting for any reply, so that the first render already has a complete state.
  const initial: ThemeBaseState = {
    ...withDefaults(readStoredValue(storageKeys.theme, {})),
    systemPreference: window.matchMedia(DARK_QUERY).matches ? 'dark' : 'light',
    previewColorTheme: null,
    activeWorkspaceId: null,
    workspaceColorTheme: null,
    presetTheme: null,
    appTheme: null,
  };

  return {
    ...initial,
    ...deriveThemeState(initial),

    setMode: (mode) => setAppThemePreference({ mode }),
    setColorTheme: (colorTheme) => setAppThemePreference({ colorTheme }),
    setFont: (font) => setAppThemePreference({ font }),
    // Leaves `choices` alone, so preferences still loading are applied behind the preview.
    setPreviewColorTheme: (previewColorTheme) => applyThemePatch({ previewColorTheme }),

    setWorkspaceColorTheme(themeId) {
      const workspaceId = get().activeWorkspaceId;
      if (!workspaceId) return;
      // Shares the counter with the app-wide choices, since `loadPreferences` also writes the
      // workspace theme and could undo this one.
      choices += 1;
      applyThemePatch({ workspaceColorTheme: themeId });
      resource('theme', 'update', { scope: 'workspace', workspaceId, themeId }).catch(
        async (error: unknown) => {
          reportUnsavedTheme(error);
          // Uses the id the save was made for; if another workspace is active by then, the result
          // is dropped.
          await loadWorkspaceTheme(workspaceId);
        },
      );
    },

    setActiveWorkspaceId(id) {
      if (!id) return applyThemePatch({ activeWorkspaceId: null, workspaceColorTheme: null });
      // The former workspace's theme stays in place until the reply comes, so the page changes
      // colours once, not twice.
      applyThemePatch({ activeWorkspaceId: id });
      void loadWorkspaceTheme(id);
    },

    init() {
      loadPreferences().catch(warn('Failed to load theme preferences'));
      loadAppTheme().catch(warn('Failed to get app theme'));
      // Paints from the stored copy straight away. The loads started above can patch the state
      // only after this function has returned, when the subscription below is in place to paint
      // their results.
      applyDocumentTheme(computeDocumentTheme(get()));
      const stops = [
        followSystemAppearance(),
        crossWindowBus.subscribe('theme-preferences', () =>
          loadPreferences().catch(warn('Cross-window sync failed')),
        ),
        crossWindowBus.subscribe('app-theme', () => {
          loadAppTheme().catch(warn('Failed to reload app theme'));
          // The edited file may be that of the current theme. Its id stays the same, so the
          // subscription below would not load it again.
          void loadPresetForColorTheme(get().effectiveColorTheme);
        }),
        store.subscribe((state, previous) => {
          applyDocumentTheme(computeDocumentTheme(state));
          // The loaded preset is itself a patch and calls this again, but the id is then
          // unchanged, so no second load follows.
          if (state.effectiveColorTheme !== previous.effectiveColorTheme)
            void loadPresetForColorTheme(state.effectiveColorTheme);
        }),
      ];
      // The subscription reacts only to a change of id, so the theme chosen at the start needs a
      // load of its own.
      void loadPresetForColorTheme(get().effectiveColorTheme);
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
});
