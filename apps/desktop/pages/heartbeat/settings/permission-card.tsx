/*
 * Draws a card with a switch and, when the caller passes remedies, a button for each way to get
 * the missing permission. It holds no state: the caller decides what the switch shows and when the
 * buttons appear.
 */
import { Button } from '../../ui/button';
import { SettingsDescription } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { Switch } from '../../ui/switch';
import { toastFailure } from '../../ui/toast-failure';

interface PermissionCardProps {
  title: string;
  text: string;
  switchLabel: string;
  isOn: boolean;
  onChange(isOn: boolean): void;
  /** By their labels. Null while the user has nothing to do. */
  remedies: Record<string, () => unknown> | null;
}

/**
 * Catches the failure here because the click handler drops the promise, which would leave a
 * rejection unhandled. Awaiting inside the `try` covers remedies that throw at once as well as
 * those that reject later.
 */
async function attempt(remedy: () => unknown): Promise<void> {
  try {
    await remedy();
  } catch (error) {
    toastFailure('Could not reach the system settings', error);
  }
}

/** A switch for something that also needs a permission of the system. */
export function PermissionCard({ title, text, switchLabel, isOn, onChange, remedies }: PermissionCardProps) {
  return (
    <SettingsCard divided={false} className="flex flex-col gap-3 px-4 py-3.5">
      <div className="flex items-center justify-between gap-4">
        <div>
          <div className="font-medium text-sm">{title}</div>
          <SettingsDescription>{text}</SettingsDescription>
        </div>
        <Switch aria-label={switchLabel} checked={isOn} onCheckedChange={onChange} />
      </div>
      {remedies && (
        <div className="flex gap-2">
          {Object.entries(remedies).map(([label, remedy]) => (
            <Button key={label} variant="outline" size="sm" onClick={() => void attempt(remedy)}>
              {label}
            </Button>
          ))}
        </div>
      )}
    </SettingsCard>
  );
}
