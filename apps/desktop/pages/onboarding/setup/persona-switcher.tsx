/*
 * Lets the user change persona from a menu on the skill page. The change shows at once through the
 * onboarding store and is then saved to the account; if the save fails, the earlier choices come
 * back.
 */
import { type Persona, personaInfo, personaOptions } from '@ostral/core/transcript/personas';
import { ChevronDown } from 'lucide-react';
import { mutateResource } from '../../stores/data/data-store';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import {
  DropdownMenu,
  DropdownPanel,
  DropdownRadioGroup,
  DropdownRadioItem,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { toPersona, useOnboardingStore } from './onboarding-store';

async function switchPersona(persona: Persona): Promise<void> {
  // Taken before the change, as it is what a failed save restores. A null persona is restored as
  // null, and `useCurrentPersona` then falls back to the account.
  const { selectedPersona, selectedSkillSlug } = useOnboardingStore.getState();
  // The chosen workflow is cleared along with the switch because it was picked from the former
  // persona's list.
  useOnboardingStore.setState({ selectedPersona: persona, selectedSkillSlug: null });
  trackUiAnalyticsEvent({ type: 'desktop_onboarding_persona_selected', properties: { persona } });
  const response = await mutateResource('mobileCompanion', 'update', { useCase: persona });
  if (response.ok) return;
  useOnboardingStore.setState({ selectedPersona, selectedSkillSlug });
  appToast.error('Could not update your persona. Please try again.');
}

export function PersonaSwitcher({ persona }: { persona: Persona }) {
  const choose = (value: string) => {
    const chosen = toPersona(value);
    // Picking the current persona again is ignored; otherwise it would clear the chosen workflow
    // and send an event for no change.
    if (chosen && chosen !== persona) void switchPersona(chosen);
  };
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <Button variant="ghost" size="xs" className="-ml-2 font-normal text-sm">
          Showing {personaInfo[persona].label} skills
          <ChevronDown />
        </Button>
      </DropdownTrigger>
      <DropdownPanel align="start" className="min-w-56">
        <DropdownRadioGroup value={persona} onValueChange={choose}>
          {personaOptions.map(({ value, label }) => (
            <DropdownRadioItem key={value} value={value}>
              {label}
            </DropdownRadioItem>
          ))}
        </DropdownRadioGroup>
      </DropdownPanel>
    </DropdownMenu>
  );
}
