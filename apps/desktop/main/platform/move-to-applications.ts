/*
 * Offers to move a packaged macOS app to the Applications folder when it runs from somewhere else.
 * If the user agrees, a running copy of the installed app is asked to quit first, and only after
 * it has gone is the move tried. Whatever goes wrong after the user's consent ends in one message
 * that says how to finish by hand.
 */
import { sleep } from '@ostral/core/async/delay';
import type { Host } from '@ostral/host/host';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';

const QUIT_TIMEOUT_MS = 5000;
const QUIT_POLL_MS = 200;

const installedBundle = (name: string) => `/Applications/${name}.app`;

async function isInstalledCopyRunning(name: string, run: CommandRunner): Promise<boolean> {
  // The equals signs leave out the column titles, so each line holds just a process number and the
  // path of its program.
  const listing = await run('/bin/ps', ['-axo', 'pid=,comm=']).catch(() => null);
  // Without a listing, no other copy is assumed to run, and the move goes ahead without a request
  // to quit.
  if (listing?.exitCode !== 0) {
    mainLog.warn('[move-to-applications] could not list running instances');
    return false;
  }
  return listing.stdout.split('\n').some((line) => {
    // A line of another form yields no command and matches nothing. This process is left out, as
    // it must not wait for its own end.
    const [, pid, command] = /^(\d+)\s+(.+)$/.exec(line.trim()) ?? [];
    return command === `${installedBundle(name)}/Contents/MacOS/${name}` && Number(pid) !== process.pid;
  });
}

async function quitInstalledCopy(name: string, run: CommandRunner): Promise<boolean> {
  if (!(await isInstalledCopyRunning(name, run))) return true;
  // Quotes and backslashes are escaped so that the name cannot end the string in the script. The
  // full path addresses the installed copy, not this one, which has the same name.
  const script = `tell application "${installedBundle(name).replace(/["\\]/g, '\\$&')}" to quit`;
  const request = await run('/usr/bin/osascript', ['-e', script], { timeoutMs: QUIT_TIMEOUT_MS }).catch(
    () => null,
  );
  // A failed request is only noted, because the process listing below decides whether the copy has
  // gone.
  if (request?.exitCode !== 0) mainLog.warn('[move-to-applications] graceful quit request failed');
  // The check comes before each wait, so a copy that has quit costs no delay. At 200 ms a step,
  // the loop gives up at 5000 ms, after 25 waits and 26 checks; the time that the checks take is
  // not counted.
  for (let waited = 0; await isInstalledCopyRunning(name, run); waited += QUIT_POLL_MS) {
    if (waited >= QUIT_TIMEOUT_MS) return false;
    await sleep(QUIT_POLL_MS);
  }
  return true;
}

/** On macOS an application can update itself only from the Applications folder. */
export async function promptMoveToApplicationsFolder(
  { app, applicationsFolder, dialogs }: Host,
  run: CommandRunner = runCommand,
): Promise<void> {
  if (!app.isPackaged || !applicationsFolder || applicationsFolder.containsApplication()) return;
  const name = app.getName();
  mainLog.info('[move-to-applications] app not in Applications folder; prompting', app.paths.executable);
  // The listing is taken before the question, so that the text can warn that another copy will be
  // closed.
  const consequence = (await isInstalledCopyRunning(name, run))
    ? `This will quit the copy of ${name} that is already running, then move and relaunch it.`
    : 'Would you like to move it there now?';
  const answer = await dialogs.showMessageBox({
    type: 'question',
    message: `Move ${name} to the Applications folder?`,
    detail: `${name} works best when run from the Applications folder. ${consequence}`,
    buttons: ['Move to Applications Folder', 'Do Not Move'],
    defaultId: 0,
    cancelId: 1,
  });
  if (answer !== 0) return;
  try {
    // The order matters: the move is tried only once the other copy has gone. A false from either
    // step falls through to the warning below, just as an error does.
    if ((await quitInstalledCopy(name, run)) && applicationsFolder.moveApplication()) return;
  } catch (error) {
    mainLog.error('[move-to-applications] move failed', error);
  }
  await dialogs.showMessageBox({
    type: 'warning',
    message: `${name} was not moved to the Applications folder.`,
    detail: `${name} is still running from:\n${app.paths.executable}\n\nQuit every copy of ${name}, then open this download again to finish moving it.`,
    buttons: ['OK'],
  });
}
