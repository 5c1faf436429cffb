import { SettingsPageFrame } from './settings-page-frame';

export function TasksSettingsPage() {
  return <SettingsPageFrame title="Tasks" />;
}
