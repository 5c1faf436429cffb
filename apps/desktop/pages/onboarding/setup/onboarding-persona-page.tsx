/*
 * Asks for the user's persona, saves it to the account and goes on to the skill step. An account
 * that already holds a known persona skips the question. Both ways end in `forward`, which lets
 * only one of them through, and the form comes back if the step cannot be changed.
 */
import { type Persona, personaOptions } from '@ostral/core/transcript/personas';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useMobileCompanion } from '../../stores/data/data-hooks';
import { mutateResource } from '../../stores/data/data-store';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { appToast } from '../../ui/app-toast';
import { ErrorState } from '../../ui/error-state';
import { Label } from '../../ui/label';
import { RadioGroup, RadioItem } from '../../ui/radio-group';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { goToStep } from '../onboarding-step';
import { toPersona, useOnboardingStore } from './onboarding-store';

export function OnboardingPersonaPage() {
  const { data: account, error, refetch } = useMobileCompanion();
  // Undefined both while the account is loading and when its use case is not a known persona.
  const storedPersona = toPersona(account?.useCase);
  const [chosen, setChosen] = useState<Persona>();
  const [saving, setSaving] = useState(false);
  const [forwardFailed, setForwardFailed] = useState(false);

  // A save and the record that it brings back would otherwise both forward.
  const isForwarding = useRef(false);
  // The guard is a ref because it must take effect at once, before any render. After a success it
  // stays set, so a later call does nothing.
  const forward = useCallback(async (persona: Persona) => {
    if (isForwarding.current) return;
    isForwarding.current = true;
    useOnboardingStore.getState().setSelectedPersona(persona);
    if (await goToStep('skill')) return;
    // Moving on failed: the guard is released and the form appears with this persona selected, so
    // Continue can try again. The effect does not repeat by itself, since `storedPersona` has not
    // changed.
    isForwarding.current = false;
    setChosen(persona);
    setForwardFailed(true);
  }, []);

  useEffect(() => {
    if (storedPersona) void forward(storedPersona);
  }, [storedPersona, forward]);

  async function save(persona: Persona) {
    setSaving(true);
    const response = await mutateResource('mobileCompanion', 'update', { useCase: persona });
    if (response.ok) {
      trackUiAnalyticsEvent({ type: 'desktop_onboarding_persona_selected', properties: { persona } });
      // The updated account may already have triggered the effect below `forward`; in that case
      // this call returns at once.
      await forward(persona);
    } else {
      appToast.error('Could not save your selection. Please try again.');
    }
    setSaving(false);
  }

  // An error matters only without an account. If a record is there, the page keeps working with
  // it.
  if (!account && error) {
    return (
      <OnboardingFrame>
        <ErrorState title="Could not load your account" description={error.message} onRetry={refetch} />
      </OnboardingFrame>
    );
  }
  // A stored persona keeps the frame empty while the page moves on, so the question does not flash
  // up. `forwardFailed` lifts that.
  if (!account || (storedPersona && !forwardFailed)) return <OnboardingFrame />;
  return (
    <OnboardingFrame>
      <OnboardingHeading title="What do you do?">
        Pick the closest fit — Ostral tailors your skills and examples to it.
      </OnboardingHeading>
      <RadioGroup
        aria-label="What do you do?"
        value={chosen ?? ''}
        onValueChange={(value) => setChosen(toPersona(value))}
        className="gap-0 divide-y overflow-hidden rounded-xl border bg-card"
      >
        {personaOptions.map(({ value, label }) => (
          <Label
            key={value}
            className="flex h-10 items-center gap-3 px-4 font-normal hover:bg-foreground/3 has-data-[state=checked]:bg-muted"
          >
            <RadioItem value={value} />
            {label}
          </Label>
        ))}
      </RadioGroup>
      <OnboardingButton disabled={!chosen || saving} onClick={() => chosen && save(chosen)}>
        {saving ? 'Setting up...' : 'Continue'}
      </OnboardingButton>
    </OnboardingFrame>
  );
}
