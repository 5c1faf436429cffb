import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { deleteFolder } from '@ostral/shared/files/delete-folder';
import { OWNER_DIR_MODE } from '@ostral/shared/local-mcp/config/owner-files';
import type { TrustedGithubInstallRecord } from '@ostral/shared/local-mcp/install-registry';
import { commandEnv, runInstallCommand } from './run-command';

const INSTALL_COMMAND_TIMEOUT_MS = 120_000;

/** Fetches the pinned commit into an empty folder and runs the plan's steps there. Throws at the first failure. */
export async function checkoutAndRunSteps(
  { plan, checkoutDir, cacheDir, logDir, repairAttempts }: TrustedGithubInstallRecord,
  inputEnv: Record<string, string>,
): Promise<void> {
  // A log is never written over, so an install starts without old ones and each repair has a folder of its own.
  const runLogDir = repairAttempts === 0 ? logDir : join(logDir, `repair-${repairAttempts}`);
  for (const folder of [checkoutDir, runLogDir]) await deleteFolder(folder);
  for (const folder of [checkoutDir, cacheDir, runLogDir])
    await mkdir(folder, { recursive: true, mode: OWNER_DIR_MODE });

  const run = (logName: string, command: string, args: string[], cwd = '.') =>
    runInstallCommand(command, args, {
      cwd: join(checkoutDir, cwd),
      env: commandEnv(cacheDir, inputEnv),
      timeoutMs: INSTALL_COMMAND_TIMEOUT_MS,
      // A step's id is the model's text.
      logPath: join(runLogDir, `${logName.replace(/[^\w.-]+/g, '-')}.log`),
      redactValues: Object.values(inputEnv),
    });

  await run('git-init', 'git', ['init']);
  await run('git-remote', 'git', ['remote', 'add', 'origin', plan.repo.cloneUrl]);
  await run('git-fetch', 'git', ['fetch', '--depth=1', 'origin', plan.repo.commitSha]);
  await run('git-checkout', 'git', ['checkout', '--detach', 'FETCH_HEAD']);
  for (const [index, { id, command, args, cwd }] of plan.steps.entries())
    await run(`${String(index + 1).padStart(2, '0')}-${id}`, command, args, cwd);
}
