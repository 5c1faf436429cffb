import type { Host } from '@ostral/host/host';
import { checkGitBash } from '../../platform/git-bash';

/** Looks for what the agent on Windows runs its commands in, and tells the user what to install where there is none. */
export async function findGitBash({ app, dialogs, shell }: Host): Promise<void> {
  const { found } = await checkGitBash(app.platform);
  if (found) return;
  const chosen = await dialogs.showMessageBox({
    type: 'warning',
    message: `${app.getName()} needs Git for Windows.`,
    detail: `The agent runs its commands in Git Bash, which was not found. Install Git for Windows from git-scm.com, then start ${app.getName()} again.`,
    buttons: ['Get Git', 'Later'],
    cancelId: 1,
  });
  if (chosen === 0) await shell.openExternal('https://git-scm.com/downloads/win');
}
