import {
  contextWindowsBeforeCompaction,
  formatContextWindowBeforeCompaction,
} from '@ostral/core/models/context-windows';
import { EFFORT_DISPLAY, EFFORT_OPTIONS, FACTORY_DEFAULT_THINKING } from '@ostral/core/models/effort';
import { useConfig, useLlmConnections } from '../../stores/data/data-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { updateSetting } from '../update-setting';
import { setDefaultConnection, setDefaultModel } from './connection-changes';
import { providerLabel } from './connection-status';
import { useConnectionModelOptions } from './model-options';

const THINKING_OPTIONS = EFFORT_OPTIONS.map((value) => ({ value, label: EFFORT_DISPLAY[value] }));

const COMPACTION_OPTIONS = [
  { value: 'auto', label: 'Auto', description: 'Let the SDK pick for the active model' },
  ...contextWindowsBeforeCompaction.map((tokens) => ({
    value: String(tokens),
    label: formatContextWindowBeforeCompaction(tokens),
  })),
];

export function GlobalChatDefaultsSection() {
  const { llmConnections } = useLlmConnections();
  const config = useConfig().data;
  const connection = llmConnections.find(({ isDefault }) => isDefault);
  const modelOptions = useConnectionModelOptions(connection);
  if (llmConnections.length === 0) return null;

  return (
    <SettingsSection title="Global Chat Defaults" description="Global defaults for new chats.">
      <SettingsCard>
        <SettingsSelect
          label="Connection"
          description="API connection for new chats, automations and the heartbeat"
          value={connection?.slug}
          options={llmConnections.map(({ slug, name, providerType }) => ({
            value: slug,
            label: name,
            description: providerLabel(providerType),
          }))}
          onValueChange={(slug) => void setDefaultConnection(slug)}
        />
        <SettingsSelect
          label="Model"
          description="AI model for new chats"
          value={connection?.defaultModel}
          options={modelOptions}
          onValueChange={(model) => connection && void setDefaultModel(connection.slug, model)}
        />
        <SettingsSelect
          label="Thinking"
          description="Reasoning depth for new chats"
          value={config?.defaultEffort ?? FACTORY_DEFAULT_THINKING}
          options={THINKING_OPTIONS}
          onValueChange={(value) => updateSetting({ key: 'defaultEffort', value })}
        />
        <SettingsSelect
          label="Compact history after"
          description="Compacts older chat history sooner at lower values."
          value={String(config?.defaultContextWindowBeforeCompaction ?? 'auto')}
          options={COMPACTION_OPTIONS}
          onValueChange={(text) =>
            updateSetting({
              key: 'defaultContextWindowBeforeCompaction',
              value: contextWindowsBeforeCompaction.find((tokens) => String(tokens) === text),
            })
          }
        />
      </SettingsCard>
    </SettingsSection>
  );
}
