import { useState } from 'react';
import { Button } from '../../ui/button';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';

/** Deleting takes two presses in a row, which a double click is not; leaving the button in between starts over. */
export function AutomationManageSection({ onDelete }: { onDelete: () => void }) {
  const [armed, setArmed] = useState(false);

  function press() {
    setArmed(!armed);
    if (armed) onDelete();
  }

  return (
    <SettingsSection title="Manage">
      <SettingsCard>
        <SettingsRow
          label="Delete automation"
          description="Remove this automation and its future scheduled runs."
        >
          <Button
            variant="outline"
            size="sm"
            className="text-destructive-text"
            onClick={press}
            onBlur={() => setArmed(false)}
          >
            {armed ? 'Confirm delete' : 'Delete'}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
}
