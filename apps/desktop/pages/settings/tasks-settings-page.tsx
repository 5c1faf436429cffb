/*
 * Tells the user, in the common page frame, that tasks have no settings.
 */
import { SettingsPageFrame } from './settings-page-frame';

export function TasksSettingsPage() {
  return (
    <SettingsPageFrame title="Tasks">
      <p className="text-center text-muted-foreground">Tasks have no settings to change.</p>
    </SettingsPageFrame>
  );
}
