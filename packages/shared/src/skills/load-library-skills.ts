import { filterLibrarySkills } from '@ostral/core/skills/library-skills';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { isOfferedByBackend } from '../backend/backend-offer';
import { loadAllSkills } from './skill-storage';

const NEEDS_WEB_APP = 'move-to-ostral-web';

/** What the user can run from the library, less what would lead to a web application that is not there. */
export function loadLibrarySkills(workspaceRootPath: string, workingDirectory?: string): LoadedSkill[] {
  return filterLibrarySkills(loadAllSkills(workspaceRootPath, workingDirectory)).filter(
    ({ slug }) => slug !== NEEDS_WEB_APP || isOfferedByBackend('syncToWeb'),
  );
}
