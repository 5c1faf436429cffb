/*
 * Shows the settings that an automation's runs use. Model and effort can be changed here: a choice
 * goes out through onUpdate as a patch with that one field, and shows once the parent passes down
 * the changed automation. The other rows are plain text. Opening the model select calls
 * onRevealEffortSettings, and the parent decides through showEffortSettings whether the effort row
 * is drawn.
 */
import type { Automation } from '@ostral/core/automations/automation';
import type { UpdateAutomationInput } from '@ostral/core/automations/automation-input';
import { toHomeRelative } from '../../composer/working-directory/folder-paths';
import { formatCount } from '../../settings/usage/usage-format';
import { useHomeDir, useIntegrations } from '../../stores/data/data-hooks';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { AutomationEffortSelect, AutomationModelSelect } from '../model-selects';
import { formatRetention } from '../retention-label';

interface AutomationBehaviorSectionProps {
  automation: Automation;
  showEffortSettings: boolean;
  onRevealEffortSettings: () => void;
  onUpdate: (input: UpdateAutomationInput) => void;
}

/**
 * An absent and an empty sourceOverrides both read "All connected apps", because joining an empty
 * list gives an empty text, which the || passes over.
 */
export function AutomationBehaviorSection({
  automation,
  showEffortSettings,
  onRevealEffortSettings,
  onUpdate,
}: AutomationBehaviorSectionProps) {
  // Of three integrations, one of them with the status 'available', two are counted. The number
  // describes the workspace and does not depend on the automation's sourceOverrides.
  const appCount = useIntegrations().data.filter(({ status }) => status !== 'available').length;
  const homeDir = useHomeDir() ?? '';
  // The folder has two ways of being unset, a missing value and the text 'none'. Both leave the
  // row out.
  const { workingDirectory: folder } = automation;
  return (
    <SettingsSection title="Behavior">
      <SettingsCard>
        <SettingsRow label="Intelligence" description="Model used for generated sessions">
          <AutomationModelSelect
            model={automation.model ?? null}
            onOpen={onRevealEffortSettings}
            onModelChange={(model) => onUpdate({ model })}
          />
        </SettingsRow>
        {showEffortSettings && (
          <SettingsRow label="Thinking" description="Reasoning used for generated sessions">
            <AutomationEffortSelect
              effort={automation.effort ?? null}
              onEffortChange={(effort) => onUpdate({ effort })}
            />
          </SettingsRow>
        )}
        {/* The same prompt can run in the folders of two clients. */}
        {folder && folder !== 'none' && (
          <SettingsRow label="Working directory" description={toHomeRelative(folder, homeDir)} />
        )}
        <SettingsRow label="Run history" description="Generated run sessions kept">
          <span className="text-muted-foreground text-sm">
            {formatRetention(automation.sessionRetentionCount)}
          </span>
        </SettingsRow>
        <SettingsRow label="Apps" description={`${formatCount(appCount, 'app')} available in this workspace`}>
          <span className="max-w-56 @sm/rows:text-right text-muted-foreground text-sm">
            {automation.sourceOverrides?.join(', ') || 'All connected apps'}
          </span>
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
}
