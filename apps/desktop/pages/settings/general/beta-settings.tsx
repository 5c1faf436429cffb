/*
 * Shows the switches for features that are still changing, with the phone call settings beneath
 * them. The config says what is on, and useIsOffered says what may be shown. The call provider and
 * the Vapi card depend on both, so they come and go as the config changes.
 */
import { useConfig, useIsOffered } from '../../stores/data/data-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { ConfigToggle } from '../config-toggle';
import { updateSetting } from '../update-setting';
import { VapiAccountCard } from './vapi-account-card';

/**
 * The literal types kept by "as const" let a picked value be passed on as a provider and not as
 * just a string.
 */
const CALL_PROVIDERS = [
  { value: 'ostral', label: 'Ostral', description: 'Calls go through your Ostral account' },
  { value: 'vapi', label: 'Vapi', description: 'Use your own number and assistant' },
] as const;

export function BetaSettings() {
  const { data: config } = useConfig();
  // What is on can still be switched off.
  const showsCodeMode = useIsOffered('codeMode') || config?.codeModeEnabled;
  // The hook stands to the left of || here and in the line above. With the operands swapped, a
  // setting that is on would skip the hook, and React needs the same hooks in each render.
  const showsCloudSessions = useIsOffered('cloudSessions') || config?.thinCloudEnabled;
  // This does not hide the switch for calls, only what follows once it is on. Offered with
  // "ostral" shows the provider choice alone, offered with "vapi" adds the Vapi card, and not
  // offered shows the card alone, whatever provider is stored.
  const offersCalls = useIsOffered('calls');
  return (
    <SettingsSection title="Beta" description="These features are still changing.">
      <SettingsCard>
        <ConfigToggle
          setting="tasksAlphaEnabled"
          label="Tasks"
          description="Share tasks and projects with the agent. Adds Tasks to the sidebar. Follow-ups that fall due while it is off do not run."
        />
        {showsCodeMode && (
          <ConfigToggle
            setting="codeModeEnabled"
            label="Code mode"
            description="Let the agent use connected apps by writing code."
          />
        )}
        {showsCloudSessions && (
          <ConfigToggle
            setting="thinCloudEnabled"
            label="Cloud sessions"
            description="Run new sessions in the cloud."
          />
        )}
        <ConfigToggle
          setting="phoneCallsEnabled"
          label="Allow phone calls"
          description="Let the agent place calls for you."
        />
        {config?.phoneCallsEnabled && offersCalls && (
          <SettingsSelect
            label="Provider"
            value={config.phoneCallProvider}
            options={CALL_PROVIDERS}
            onValueChange={(value) => updateSetting({ key: 'phoneCallProvider', value })}
          />
        )}
      </SettingsCard>
      {config?.phoneCallsEnabled && (config.phoneCallProvider === 'vapi' || !offersCalls) && (
        <VapiAccountCard config={config} />
      )}
    </SettingsSection>
  );
}
