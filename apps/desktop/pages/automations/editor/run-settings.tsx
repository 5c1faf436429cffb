/*
 * Renders the card with the run settings of an automation form. Each row reads its value from
 * `form` and sends back a patch with its own field through `onChange`, so the parent owns the
 * settings. Workspace settings and the home directory are read from shared data just to describe
 * folders. The thinking row is hidden at first unless it matters, and once revealed it stays for
 * as long as the component is mounted.
 */
import { useState } from 'react';
import { toHomeRelative } from '../../composer/working-directory/folder-paths';
import { useHomeDir } from '../../stores/data/data-hooks';
import { useWorkspaceSettingsData } from '../../stores/data/workspace-settings';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { AutomationStatusSwitch } from '../automation-status-switch';
import { ChoiceSelect } from '../choice-select';
import { AutomationEffortSelect, AutomationModelSelect } from '../model-selects';
import { formatRetention } from '../retention-label';
import type { FormSectionProps } from './automation-form';
import { AutomationLabelSelect } from './label-select';
import { AutomationWorkingFolderPicker } from './working-folder-picker';

const RETENTION_COUNTS = [1, 3, 5, 10, 25, 50, 100];
const ROW = 'px-3.5 py-2.5';

/** A stored count that is not among the usual ones is offered too. */
function retentionChoices(current: number | null) {
  // Null adds nothing to the list, and the Set drops a count that is already there. So 7 gives 1,
  // 3, 5, 7, 10, 25, 50, 100, while 10 leaves the seven usual ones. The compare function is needed
  // because the default sort goes by text and would put 10 before 3.
  const counts = [...new Set(RETENTION_COUNTS.concat(current ?? []))].sort((a, b) => a - b);
  // Null goes in after the sort, so that "Keep all" ends the list instead of being compared as a
  // number.
  return [...counts, null].map((value) => ({ value, label: formatRetention(value) }));
}

interface AutomationRunSettingsProps extends FormSectionProps {
  workspaceId: string;
  /**
   * When false, the status row is left out and `form.enabled` cannot be changed from here.
   */
  showStatus: boolean;
}

export function AutomationRunSettings({
  workspaceId,
  showStatus,
  form,
  onChange,
}: AutomationRunSettingsProps) {
  // Open from the start when the automation has a thinking level of its own; otherwise opening the
  // model menu reveals the row. The initial value is read once, so setting the effort back to the
  // default does not make the row vanish while it is in use.
  const [effortRevealed, setEffortRevealed] = useState(form.effort !== null);
  const workspaceSettings = useWorkspaceSettingsData(workspaceId).data;
  const homeDir = useHomeDir() ?? '';
  // Null stands for the workspace default and 'none' for a new folder on each run. Neither is a
  // path, so both get the general description below.
  const { workingDirectory: folder } = form;
  return (
    <fieldset className="min-w-0">
      <legend className="mb-1.5 font-medium text-sm">Run settings</legend>
      <SettingsCard>
        {showStatus && (
          <SettingsRow className={ROW} label="Status" description="Runs on schedule when active.">
            <AutomationStatusSwitch enabled={form.enabled} onChange={(enabled) => onChange({ enabled })} />
          </SettingsRow>
        )}
        <SettingsRow className={ROW} label="Intelligence" description="The model that does each run.">
          <AutomationModelSelect
            model={form.model}
            onOpen={() => setEffortRevealed(true)}
            onModelChange={(model) => onChange({ model })}
          />
        </SettingsRow>
        {effortRevealed && (
          <SettingsRow className={ROW} label="Thinking" description="How much it reasons first.">
            <AutomationEffortSelect effort={form.effort} onEffortChange={(effort) => onChange({ effort })} />
          </SettingsRow>
        )}
        <SettingsRow
          className={ROW}
          label="Working directory"
          description={
            folder && folder !== 'none' ? toHomeRelative(folder, homeDir) : 'Where runs read and write files.'
          }
        >
          <AutomationWorkingFolderPicker
            value={folder}
            workspaceDefault={workspaceSettings?.workingDirectory}
            onChange={(workingDirectory) => onChange({ workingDirectory })}
          />
        </SettingsRow>
        <SettingsRow className={ROW} label="Apply label" description="Label generated conversations.">
          <AutomationLabelSelect
            workspaceId={workspaceId}
            labelId={form.labelId}
            suggestedName={form.name.trim()}
            onLabelIdChange={(labelId) => onChange({ labelId })}
          />
        </SettingsRow>
        <SettingsRow
          className={ROW}
          label="Run history"
          description={
            <>
              Keep generated run sessions.
              {form.sessionRetentionCount !== null &&
                ' Older ones that hold no document are deleted once read.'}
            </>
          }
        >
          <ChoiceSelect
            label="Run history"
            className="w-42"
            value={form.sessionRetentionCount}
            choices={retentionChoices(form.sessionRetentionCount)}
            onChange={(sessionRetentionCount) => onChange({ sessionRetentionCount })}
          />
        </SettingsRow>
      </SettingsCard>
    </fieldset>
  );
}
