/*
 * Lets the user store a Vapi API key and choose the phone number and assistant for calls. Saving
 * goes through saveKey in the account hook, which on success also supplies the fingerprint and the
 * discovered choices. The two selects appear once there is a discovery and write straight to the
 * settings.
 */
import type { AppSettings } from '@ostral/contract/resources/config';
import { useRef, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { SettingsInput } from '../../ui/settings/settings-fields';
import { SettingsRow, SettingsSelect } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { updateSetting } from '../update-setting';
import { useVapiAccount } from './use-vapi-account';

const VAPI_DASHBOARD_URL = 'https://dashboard.vapi.ai';

function openDashboard(): void {
  rpc('platform.openExternalUrl', { url: VAPI_DASHBOARD_URL }).catch(() =>
    appToast.error('Could not open Vapi'),
  );
}

/**
 * Puts one entry ahead of the choices, so the list is never empty: two phone numbers give three
 * options headed "None", and no numbers give a single option with the whenEmpty text.
 */
function toOptions(choices: readonly { id: string; label: string; detail?: string }[], whenEmpty: string) {
  return [
    { value: '', label: choices.length > 0 ? 'None' : whenEmpty },
    ...choices.map(({ id, label, detail }) => ({ value: id, label, description: detail })),
  ];
}

export function VapiAccountCard({ config }: { config: AppSettings }) {
  // With a configured key the hook loads the fingerprint and the choices by itself; without one it
  // waits for saveKey.
  const { fingerprint, discovery, state, refresh, saveKey } = useVapiAccount(config.vapiApiKeyConfigured);
  // The typed key lives in the field alone, never in the page's state.
  const keyField = useRef<HTMLInputElement>(null);
  // React state records just whether the field holds more than spaces, which is enough to enable
  // the Save button.
  const [hasDraft, setHasDraft] = useState(false);
  const save = useAsyncAction(async () => {
    const apiKey = keyField.current?.value.trim();
    // The blank check is repeated here because the Enter key gets past the disabled button. A
    // refused key ends the save at this point and stays in the field for correction.
    if (!apiKey || !(await saveKey(apiKey))) return;
    // The ref is read afresh, since the field may have been unmounted during the await.
    if (keyField.current) keyField.current.value = '';
    // Setting the field's value from code fires no change event, so the flag has to be reset by
    // hand.
    setHasDraft(false);
  });

  return (
    <SettingsCard>
      <SettingsInput
        inCard
        type="password"
        autoComplete="off"
        label="Vapi API key"
        description={
          fingerprint
            ? `A key is saved (${fingerprint}). Enter another to replace it.`
            : 'The private key from your Vapi dashboard.'
        }
        inputRef={keyField}
        error={state.kind === 'error' ? state.message : null}
        onChange={(text) => setHasDraft(text.trim() !== '')}
        onKeyDown={({ key }) => key === 'Enter' && void save.trigger()}
        action={
          <Button disabled={!hasDraft || save.pending} onClick={() => void save.trigger()}>
            {save.pending ? 'Saving…' : 'Save'}
          </Button>
        }
      />
      {discovery && (
        <SettingsSelect
          label="Phone number"
          description="The number that calls come from."
          placeholder="Phone number"
          value={config.vapiPhoneNumberId ?? ''}
          options={toOptions(discovery.phoneNumbers, 'No phone numbers')}
          onValueChange={(value) => updateSetting({ key: 'vapiPhoneNumberId', value })}
        />
      )}
      {discovery && (
        <SettingsSelect
          label="Assistant"
          description="The voice agent that speaks on a call."
          placeholder="Assistant"
          value={config.vapiAssistantId ?? ''}
          options={toOptions(discovery.assistants, 'No assistants')}
          onValueChange={(value) => updateSetting({ key: 'vapiAssistantId', value })}
        />
      )}
      <SettingsRow label="Vapi account" description="Add numbers and assistants there, then refresh.">
        <Button
          variant="ghost"
          size="sm"
          disabled={!config.vapiApiKeyConfigured || state.kind === 'loading'}
          onClick={() => void refresh()}
        >
          Refresh
        </Button>
        <Button variant="outline" size="sm" onClick={openDashboard}>
          Open dashboard
        </Button>
      </SettingsRow>
    </SettingsCard>
  );
}
