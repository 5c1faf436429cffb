/*
 * Offers the persona choice, which is stored with the mobile companion's data rather than in the
 * preferences form. A pick shows at once and is undone with a toast if saving fails.
 */
import { personaOptions } from '@ostral/core/transcript/personas';
import { useState } from 'react';
import { useMobileCompanion } from '../../stores/data/data-hooks';
import { mutateResource } from '../../stores/data/data-store';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';
import { SettingsSelect } from '../../ui/settings/settings-row';

export function PersonaSelect() {
  const stored = useMobileCompanion().data?.useCase;
  // Outranks the stored value while set, so the select doesn't jump back during the request.
  const [chosen, setChosen] = useState<string>();
  const choose = useAsyncAction(async (useCase: string) => {
    setChosen(useCase);
    if ((await mutateResource('mobileCompanion', 'update', { useCase })).ok) return;
    // Clearing the choice brings the stored persona back into view.
    setChosen(undefined);
    appToast.error('Could not update your persona. Please try again.');
  });

  return (
    <SettingsSelect<string>
      label="Persona"
      description="Who you are — personalizes your onboarding skills and examples."
      placeholder="Select your persona"
      options={personaOptions}
      value={chosen ?? stored ?? undefined}
      disabled={choose.pending}
      onValueChange={(useCase) => void choose.trigger(useCase)}
    />
  );
}
