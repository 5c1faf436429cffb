/*
 * Shows the switch for phone calls and, once it is on, what the calls depend on: a provider choice
 * if calls are offered, and the Vapi card if Vapi is chosen or calls are not offered. What is
 * visible follows from the config alone, with no local state.
 */
import { useConfig, useIsOffered } from '../../stores/data/data-hooks';
import { SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { ConfigToggle } from '../config-toggle';
import { updateSetting } from '../update-setting';
import { VapiAccountCard } from './vapi-account-card';

const PROVIDERS = [
  { value: 'ostral', label: 'Ostral', description: 'Calls go through your Ostral account' },
  { value: 'vapi', label: 'Vapi', description: 'Use your own number and assistant' },
] as const;

/**
 * Returns a fragment, so the caller supplies any section and heading around the cards.
 */
export function PhoneCallSettings() {
  // Until there is a config, the optional chaining below leaves only the switch.
  const { data: config } = useConfig();
  const offersCalls = useIsOffered('calls');
  return (
    <>
      <SettingsCard>
        <ConfigToggle
          setting="phoneCallsEnabled"
          label="Allow phone calls"
          description="Let the agent place calls for you."
        />
        {config?.phoneCallsEnabled && offersCalls && (
          <SettingsSelect
            label="Provider"
            value={config.phoneCallProvider}
            options={PROVIDERS}
            onValueChange={(value) => updateSetting({ key: 'phoneCallProvider', value })}
          />
        )}
      </SettingsCard>
      {config?.phoneCallsEnabled && (config.phoneCallProvider === 'vapi' || !offersCalls) && (
        <VapiAccountCard config={config} />
      )}
    </>
  );
}
