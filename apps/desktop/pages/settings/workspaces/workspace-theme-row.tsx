/*
 * Lets a workspace override the application's color theme. In the select, NO_COLOR_THEME stands
 * for having no override: it is taken out of the presets, offered first as the default choice, and
 * turned into null before it is saved.
 */
import { resource } from '../../bridge-client/requests';
import { useDataStore } from '../../stores/data/data-state';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { NO_COLOR_THEME } from '../../theme/derive-theme-state';
import { useThemeControls } from '../../theme/theme-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';

export function WorkspaceThemeRow({ workspaceId }: { workspaceId: string }) {
  const { colorTheme, activeWorkspaceId, setWorkspaceColorTheme } = useThemeControls();
  const override = useDataStore((state) => state.workspaceThemes[workspaceId]);
  const presets = useDataStore((state) => state.presetThemes)
    .filter(({ id }) => id !== NO_COLOR_THEME)
    .map(({ id, theme }) => ({ value: id, label: theme.name || id }));
  // Names the theme that the default choice leads to, as in "Use Default (Ocean)". A theme that is
  // not among the presets appears by its id.
  const appThemeName = presets.find(({ value }) => value === colorTheme)?.label ?? colorTheme;
  const defaultLabel = colorTheme === NO_COLOR_THEME ? 'Use Default' : `Use Default (${appThemeName})`;

  function change(value: string): void {
    const themeId = value === NO_COLOR_THEME ? null : value;
    // The setter from the theme controls takes no workspace id, so it can serve only the active
    // workspace. Any other one is saved by its id, and a failure is reported here.
    if (workspaceId === activeWorkspaceId) setWorkspaceColorTheme(themeId);
    else
      resource('theme', 'update', { scope: 'workspace', workspaceId, themeId }).catch((error: unknown) =>
        reportActionFailure('Failed to save workspace theme', 'workspace_theme_save_failed', error),
      );
  }

  return (
    <SettingsSelect
      label="Theme"
      description="Color theme override for this workspace"
      value={override ?? NO_COLOR_THEME}
      options={[{ value: NO_COLOR_THEME, label: defaultLabel }, ...presets]}
      onValueChange={change}
    />
  );
}
