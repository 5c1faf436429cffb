import type { HeartbeatWorkspaceOverride } from '@ostral/core/heartbeat/heartbeat-settings';
import { findUnknownCondition } from '@ostral/core/heartbeat/prompt-template';
import type { ResolvedHeartbeatSettings } from '@ostral/core/heartbeat/resolve-settings';
import { HEARTBEAT_SCHEDULE_PRESETS, heartbeatPresetFromCron } from '@ostral/core/heartbeat/schedule-presets';
import { overrideHeartbeatWorkspace } from '@ostral/core/heartbeat/workspace-activation';
import { EditPopover, EditPopoverTrigger } from '../../edit-popover/edit-popover';
import { useFeatureGate } from '../../stores/data/data-hooks';
import { SettingsInput, SettingsTextarea } from '../../ui/settings/settings-fields';
import { SettingsRadioCard, SettingsRadioGroup } from '../../ui/settings/settings-radio';
import { fieldWriter, type SettingsChange, updateHeartbeatSettings } from '../write-settings';
import { CompanionPicker } from './companion-picker';
import { HeartbeatConnectedAppsList } from './connected-apps-list';
import { PanelBlock } from './panel-block';
import { cronInWords } from './schedule-text';
import { useLocalText } from './use-local-text';

const MAX_SESSION_COUNT = 50;

export interface WorkspacePanelProps {
  workspace: { id: string; name: string };
  effective: ResolvedHeartbeatSettings;
}

function setOverride(workspaceId: string, fields: HeartbeatWorkspaceOverride): SettingsChange {
  return (settings) => overrideHeartbeatWorkspace(settings, workspaceId, fields);
}

function ScheduleChoice({ workspace, effective: { cron } }: WorkspacePanelProps) {
  const preset = heartbeatPresetFromCron(cron);
  return (
    <PanelBlock title="Schedule" text="Choose how often heartbeat runs for this workspace.">
      <SettingsRadioGroup
        aria-label="Schedule"
        className="rounded-lg"
        value={preset?.cron ?? cron}
        onValueChange={(chosen) => updateHeartbeatSettings(setOverride(workspace.id, { cron: chosen }))}
      >
        {!preset && (
          <SettingsRadioCard
            value={cron}
            label="Custom schedule"
            description={`Current schedule: ${cronInWords(cron)}. It stays active until you choose a preset.`}
          />
        )}
        {HEARTBEAT_SCHEDULE_PRESETS.map((option) => (
          <SettingsRadioCard
            key={option.id}
            value={option.cron}
            label={option.label}
            description={option.description}
          />
        ))}
      </SettingsRadioGroup>
    </PanelBlock>
  );
}

function PromptField({ workspace, effective }: WorkspacePanelProps) {
  const [text, setText] = useLocalText(effective.prompt);
  const unknown = findUnknownCondition(text);
  const hasTasks = useFeatureGate('tasksAlpha');
  const writer = fieldWriter(`prompt:${workspace.id}`);
  const edit = (write: (change: SettingsChange) => void) => (prompt: string) => {
    setText(prompt);
    write(setOverride(workspace.id, { prompt }));
  };
  return (
    <SettingsTextarea
      label="Prompt"
      description={
        hasTasks
          ? 'Not used while Tasks is on: the heartbeat then has its own instructions.'
          : 'Instructions sent to the heartbeat session each run.'
      }
      error={
        unknown && `The heartbeat cannot run with this prompt, because it does not know "@if ${unknown}".`
      }
      rows={8}
      value={text}
      onChange={edit(writer.afterPause)}
      onBlur={() => !text.trim() && setText(null)}
      action={
        <EditPopover
          trigger={<EditPopoverTrigger />}
          context={{
            label: 'Heartbeat Prompt',
            context: `The user is editing the Heartbeat prompt for workspace "${workspace.name}". Rewrite the prompt according to their instruction. Return only the complete revised prompt text, with no explanation. Do not edit files or settings directly; the UI will apply your response when the user clicks Apply. Current prompt:\n${text}`,
          }}
          model="haiku"
          systemPromptPreset="mini"
          overridePlaceholder="How should I change this prompt?"
          applyAssistantResultLabel="Apply prompt"
          onApplyAssistantResult={edit(writer.now)}
        />
      }
    />
  );
}

function parseSessionCount(text: string): number | null {
  const count = /^\d+$/.test(text.trim()) ? Number(text) : 0;
  return count >= 1 && count <= MAX_SESSION_COUNT ? count : null;
}

function SessionCountField({ workspace, effective }: WorkspacePanelProps) {
  const [text, setText] = useLocalText(String(effective.maxSessions));
  const writer = fieldWriter(`maxSessions:${workspace.id}`);

  function enter(entry: string): void {
    setText(entry);
    const maxSessions = parseSessionCount(entry);
    // Also drops the "9" that was typed on the way to "99".
    if (maxSessions === null) writer.cancel();
    else writer.afterPause(setOverride(workspace.id, { maxSessions }));
  }

  return (
    <SettingsInput
      label="Session context"
      description={`Number of recent sessions included in each heartbeat run (1-${MAX_SESSION_COUNT}).`}
      placeholder="10"
      inputMode="numeric"
      className="[&_input]:w-24"
      value={text}
      onChange={enter}
      onBlur={() => setText(parseSessionCount(text)?.toString() ?? null)}
    />
  );
}

export function HeartbeatWorkspacePanel(props: WorkspacePanelProps) {
  return (
    <>
      <CompanionPicker spriteId={props.effective.spriteId} spriteName={props.effective.spriteName} />
      <ScheduleChoice {...props} />
      <PromptField {...props} />
      <SessionCountField {...props} />
      <HeartbeatConnectedAppsList workspace={props.workspace} />
    </>
  );
}
