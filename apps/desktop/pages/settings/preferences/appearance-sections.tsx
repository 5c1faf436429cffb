/*
 * Renders the theme and interface sections of the preferences page. Mode, colour theme and font
 * come from the theme hooks, zoom from the app config, and the connection icons from a setting of
 * their own. No local state is kept: a change goes straight to the setter that belongs to its
 * source.
 */
import { ZOOM_DEFAULT } from '@ostral/core/config/zoom';
import { Monitor, Moon, Sun } from 'lucide-react';
import {
  setShowsConnectionIcons,
  useShowsConnectionIcons,
} from '../../composer/model/connection-icons-setting';
import { isMac } from '../../platform/is-mac';
import { useConfig } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';
import { useThemeControls } from '../../theme/theme-hooks';
import { SegmentedControl } from '../../ui/segmented-control';
import { SettingsRow, SettingsSelect, SettingsToggle } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { ConfigToggle } from '../config-toggle';
import { updateSetting } from '../update-setting';
import { nearestZoomOption, zoomOptions } from './zoom-options';

const MODES = [
  { value: 'system', label: 'System', icon: <Monitor /> },
  { value: 'light', label: 'Light', icon: <Sun /> },
  { value: 'dark', label: 'Dark', icon: <Moon /> },
] as const;

const FONTS = [
  { value: 'inter', label: 'Inter' },
  { value: 'system', label: 'System' },
] as const;

export function ThemeSection() {
  const { mode, setMode, colorTheme, setColorTheme, font, setFont } = useThemeControls();
  // The selector returns the stored array itself and the filter runs outside it. Filtering inside
  // would hand back a new array on each call, which a store hook comparing by reference takes for
  // a change.
  const presets = useDataStore((state) => state.presetThemes).filter(({ id }) => id !== 'default');
  // A fixed Default entry comes first, which is why a preset with that id was removed: keeping
  // both would give two options with the value 'default'. A preset with a missing or empty name is
  // listed by its id.
  const themeOptions = [
    { value: 'default', label: 'Default' },
    ...presets.map(({ id, theme }) => ({ value: id, label: theme.name || id })),
  ];
  return (
    <SettingsSection title="Default Theme">
      <SettingsCard>
        <SettingsRow label="Mode">
          <SegmentedControl aria-label="Mode" value={mode} options={MODES} onValueChange={setMode} />
        </SettingsRow>
        <SettingsSelect
          label="Color theme"
          value={colorTheme}
          options={themeOptions}
          onValueChange={setColorTheme}
        />
        <SettingsRow label="Font">
          <SegmentedControl aria-label="Font" value={font} options={FONTS} onValueChange={setFont} />
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
}

export function InterfaceSection() {
  // Falls back to the default until the config has loaded, or when it holds no level. The level
  // need not match an option, as keyboard shortcuts change it too, so the select shows what
  // nearestZoomOption returns for it. A picked value goes through Number before it is saved.
  const zoom = useConfig().data?.zoomLevel ?? ZOOM_DEFAULT;
  const showsIcons = useShowsConnectionIcons();
  return (
    <SettingsSection title="Interface">
      <SettingsCard>
        <SettingsSelect
          label="Zoom"
          description={`Scale the app UI. Also adjustable with ${isMac() ? '⌘+ / ⌘- / ⌘0' : 'Ctrl++ / Ctrl+- / Ctrl+0'}.`}
          value={nearestZoomOption(zoom)}
          options={zoomOptions}
          onValueChange={(value) => updateSetting({ key: 'zoomLevel', value: Number(value) })}
        />
        <SettingsToggle
          label="Connection icons"
          description="Show provider icons in the session list and model selector"
          checked={showsIcons}
          onCheckedChange={setShowsConnectionIcons}
        />
        <ConfigToggle
          setting="toolCallsExpandedByDefault"
          label="Expand tool calls by default"
          description="Show the full list of tool calls inside each agent step. When off, tool-call groups start collapsed and you can expand them individually."
        />
      </SettingsCard>
    </SettingsSection>
  );
}
