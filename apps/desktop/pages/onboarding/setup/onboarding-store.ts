import { PERSONAS, type Persona } from '@ostral/core/transcript/personas';
import { create } from 'zustand';
import { useMobileCompanion } from '../../stores/data/data-hooks';

interface OnboardingStore {
  userName: string | null;
  selectedPersona: Persona | null;
  selectedSkillSlug: string | null;

  setUserName: (name: string) => void;
  setSelectedPersona: (persona: Persona | null) => void;
  setSelectedSkillSlug: (slug: string | null) => void;
  reset: () => void;
}

const NOTHING_CHOSEN = { userName: null, selectedPersona: null, selectedSkillSlug: null };

/** The choices that matter only while the onboarding pages are open. The step itself is in the configuration. */
export const useOnboardingStore = create<OnboardingStore>((set) => ({
  ...NOTHING_CHOSEN,
  setUserName: (userName) => set({ userName }),
  setSelectedPersona: (selectedPersona) => set({ selectedPersona }),
  setSelectedSkillSlug: (selectedSkillSlug) => set({ selectedSkillSlug }),
  reset: () => set(NOTHING_CHOSEN),
}));

/** A use case that this version does not know counts as none, so the user is asked again. */
export function toPersona(useCase: string | null | undefined): Persona | undefined {
  return PERSONAS.find((persona) => persona === useCase);
}

export function useCurrentPersona(): Persona | undefined {
  const selected = useOnboardingStore((state) => state.selectedPersona);
  const { data: account } = useMobileCompanion();
  return selected ?? toPersona(account?.useCase);
}
