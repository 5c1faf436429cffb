import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';
import { Button } from '../../ui/button';
import { SettingsInput } from '../../ui/settings/settings-fields';
import { BackAndCancel, SetupStep, type SetupViewProps } from './setup-step';

const SUBMIT_LABELS = { idle: 'Save', testing: 'Testing...', saving: 'Saving...' };

const ANTHROPIC_TEXTS = {
  title: 'Add API Key Connection',
  subtitle: 'Enter your Anthropic API key to connect.',
  keyPlaceholder: 'sk-ant-...',
};
const SAIL_TEXTS = {
  title: 'Add Sail Connection',
  subtitle: 'Enter your Sail Research API key to connect.',
  keyPlaceholder: 'Sail API key (sk_...)',
};

export function ApiKeyForm({ setup }: SetupViewProps) {
  const { state, dispatch, isBusy, saveApiKey } = setup;
  const texts = state.method === 'sail' ? SAIL_TEXTS : ANTHROPIC_TEXTS;
  const field = { className: 'py-1', readOnly: isBusy, spellCheck: false, autoComplete: 'off' };
  return (
    <SetupStep
      title={state.editing ? 'Edit Connection' : texts.title}
      subtitle={texts.subtitle}
      error={state.error}
      onSubmit={() => void saveApiKey()}
      buttons={
        <>
          <BackAndCancel setup={setup} />
          <Button type="submit" disabled={isBusy}>
            {SUBMIT_LABELS[state.status]}
          </Button>
        </>
      }
    >
      <SettingsInput
        {...field}
        label="Name"
        placeholder="My API Connection"
        value={state.name}
        onChange={(value) => dispatch({ type: 'set-name', value })}
      />
      <SettingsInput
        {...field}
        autoFocus
        type="password"
        label="API Key"
        placeholder={texts.keyPlaceholder}
        value={state.apiKey}
        onChange={(value) => dispatch({ type: 'set-api-key', value })}
      />
      <SettingsInput
        {...field}
        label={
          <>
            Base URL <span className="font-normal text-muted-foreground">(optional)</span>
          </>
        }
        placeholder={ANTHROPIC_API_URL}
        value={state.baseUrl}
        onChange={(value) => dispatch({ type: 'set-base-url', value })}
      />
    </SetupStep>
  );
}
