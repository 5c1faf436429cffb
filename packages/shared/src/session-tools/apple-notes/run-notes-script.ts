import type { CommandRunner } from '../../process/command-runner';

const SCRIPT_TIMEOUT_MS = 20_000;

/** Notes goes on with what it was asked, as when it has only just been opened. A second try could add the same again. */
const MAY_BE_DONE = 'A change may still go through: read the notes before you make it again.';

const OSA_ERRORS = new Map([
  [
    '-1743',
    'Not authorized to control Apple Notes. Open System Settings > Privacy & Security > Automation and allow Ostral to control Notes.',
  ],
  ['-1728', 'Apple Notes object not found (e.g. note ID or folder does not exist).'],
  ['-1712', `Apple Notes AppleScript timed out. ${MAY_BE_DONE}`],
]);

export interface ScriptHost {
  platform: NodeJS.Platform;
  run: CommandRunner;
}

function interpretOsaError(stderr: string): string {
  const message = stderr.trim() || 'AppleScript failed with no stderr output';
  // The error's number ends the message. An earlier one belongs to a quoted name, as in "Taxes (2024)".
  const number = [...message.matchAll(/\((-?\d+)\)/g)].at(-1)?.[1];
  return OSA_ERRORS.get(number ?? '') ?? message;
}

/** What the script printed. Rejects with a sentence for the agent. */
export async function runAppleNotesScript({ platform, run }: ScriptHost, script: string): Promise<string> {
  if (platform !== 'darwin') throw new Error('Apple Notes tools are only available on macOS.');
  const { stdout, stderr, exitCode, timedOut } = await run('/usr/bin/osascript', ['-'], {
    input: script,
    timeoutMs: SCRIPT_TIMEOUT_MS,
  });
  if (timedOut)
    throw new Error(`Apple Notes AppleScript timed out after ${SCRIPT_TIMEOUT_MS / 1000}s. ${MAY_BE_DONE}`);
  if (exitCode !== 0) throw new Error(interpretOsaError(stderr));
  return stdout;
}
