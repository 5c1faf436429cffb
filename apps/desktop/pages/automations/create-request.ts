import type { LoadedSkill } from '@ostral/core/skills/skill';
import { create } from 'zustand';
import { navigate } from '../routes/navigation';

export interface AutomationCreateDefaults {
  name: string;
  prompt: string;
}

/** Holds a request until the automations page has opened its editor for it. */
export const usePendingCreate = create<{ defaults?: AutomationCreateDefaults }>(() => ({}));

/** Opens the editor on a new automation that runs the workflow. */
export function scheduleWorkflow({ slug, metadata: { name } }: LoadedSkill): void {
  usePendingCreate.setState({ defaults: { name, prompt: `Please execute /${slug}` } });
  navigate({ kind: 'automations' });
}
