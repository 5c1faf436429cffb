/*
 * Lets the user pick the model for background heartbeat runs from those that the default
 * connection offers. What is shown may differ from what is stored: a fallback is only displayed,
 * and the setting changes only when the user picks a value.
 */
import { DEFAULT_HEARTBEAT_MODEL } from '@ostral/core/heartbeat/resolve-settings';
import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import { useConnectionModelOptions } from '../../settings/connections/model-options';
import { useLlmConnections } from '../../stores/data/data-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { setGlobal, updateHeartbeatSettings } from '../write-settings';

export function ModelSection({ model }: { model: string | null | undefined }) {
  const { llmConnections } = useLlmConnections();
  // With no connection marked as default the first one is used, and with none at all this is
  // undefined.
  const connection = llmConnections.find(({ isDefault }) => isDefault) ?? llmConnections[0];
  const options = useConnectionModelOptions(connection);
  // Without options there is nothing to choose, so the whole section is left out. This return has
  // to stay below the hooks.
  if (options.length === 0) return null;
  const chosen = model ?? DEFAULT_HEARTBEAT_MODEL;
  // A model that the connection does not list runs as one that it does.
  const shown = options.some(({ value }) => value === chosen) ? chosen : resolveModelOn(connection, chosen);
  return (
    <SettingsSection
      title="Model"
      description="Choose the model Heartbeat uses when it runs in the background."
    >
      <SettingsCard>
        <SettingsSelect
          label="Heartbeat model"
          description="Used for scheduled and newly enabled Heartbeat runs"
          searchable
          value={shown ?? chosen}
          options={options}
          onValueChange={(value) => updateHeartbeatSettings(setGlobal({ model: value }))}
        />
      </SettingsCard>
    </SettingsSection>
  );
}
