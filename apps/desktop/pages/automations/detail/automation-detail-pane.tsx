/*
 * Lays out one automation as a scrolling column, from its header and prompt down to its deletion.
 * The pane keeps no state: it passes the automation down, and changes come back up through one
 * update function that adds the workspace and automation ids. Running and deleting go to their
 * actions with the same ids, while editing is left to the parent.
 */
import type { Automation } from '@ostral/core/automations/automation';
import type { UpdateAutomationInput } from '@ostral/core/automations/automation-input';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { deleteAutomation, runAutomationNow, updateAutomation } from '../automation-actions';
import { AutomationBehaviorSection } from './behavior-section';
import { AutomationDetailHeader } from './detail-header';
import { AutomationManageSection } from './manage-section';
import { AutomationRecentRunsSection } from './recent-runs-section';
import { AutomationScheduleSection } from './schedule-section';

interface AutomationDetailPaneProps {
  workspaceId: string;
  automation: Automation;
  showEffortSettings: boolean;
  onRevealEffortSettings: () => void;
  onEdit: () => void;
}

/**
 * Whatever is not taken out by name here ends up in effortSettings and is spread onto the behavior
 * section alone. A prop added to the interface lands there too.
 */
export function AutomationDetailPane({
  workspaceId,
  automation,
  onEdit,
  ...effortSettings
}: AutomationDetailPaneProps) {
  // Callers send just the fields they change, such as { enabled: false } from the switch. They get
  // nothing back to wait for, unlike onRun below, whose promise the header needs for its pending
  // state.
  const update = (input: UpdateAutomationInput) => void updateAutomation(workspaceId, automation.id, input);
  return (
    <div className="fade-edges-y @container/rows min-w-0 flex-1 overflow-y-auto">
      <div className="mx-auto flex max-w-3xl flex-col gap-7 px-7 py-10 @max-sm/rows:px-4">
        <AutomationDetailHeader
          automation={automation}
          onEnabledChange={(enabled) => update({ enabled })}
          onRun={() => runAutomationNow(workspaceId, automation.id)}
          onEdit={onEdit}
        />
        <SettingsSection title="Prompt">
          <SettingsCard>
            <p
              // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll a long prompt only once it holds the focus
              tabIndex={0}
              dir="auto"
              className="max-h-64 rounded-xl select-text overflow-y-auto whitespace-pre-wrap break-words px-4 py-3.5 text-sm leading-relaxed"
            >
              {automation.prompt}
            </p>
          </SettingsCard>
        </SettingsSection>
        <AutomationScheduleSection automation={automation} />
        <AutomationBehaviorSection automation={automation} onUpdate={update} {...effortSettings} />
        <AutomationRecentRunsSection workspaceId={workspaceId} automation={automation} />
        <AutomationManageSection onDelete={() => void deleteAutomation(workspaceId, automation.id)} />
      </div>
    </div>
  );
}
