/*
 * Keeps the display awake with a child process per request. The child waits on its input, so
 * closing that input ends both the process and its hold, whether `stop` does it or the death of
 * this process. A child that cannot start is reported, not thrown.
 */
import { spawn } from 'node:child_process';
import type { PowerFacet } from '../facets/power';
import type { HostOptions } from '../host-options';
import { powerShell, type SystemCommand } from './system-command';

/** ES_CONTINUOUS, ES_DISPLAY_REQUIRED and ES_SYSTEM_REQUIRED. */
const WINDOWS_STAY_AWAKE = 0x80000003;

/** Each holds off sleep until its input closes, which also happens when this process dies. */
function holdCommand(platform: NodeJS.Platform): SystemCommand {
  // caffeinate holds for as long as the program it starts, and cat runs until its input closes.
  if (platform === 'darwin') return { command: '/usr/bin/caffeinate', args: ['-di', '/bin/cat'] };
  if (platform !== 'win32') {
    return {
      command: 'systemd-inhibit',
      args: ['--what=idle', '--who=Ostral', '--why=An agent is working', 'cat'],
    };
  }
  // The state belongs to the thread that set it, so the read keeps that thread alive. The constant
  // lands in the script as decimal 2147483651, because Windows PowerShell would take the
  // hexadecimal form for a negative number.
  return powerShell(
    `(Add-Type -PassThru -Name Power -MemberDefinition $env:OSTRAL_IMPORT)::SetThreadExecutionState(${WINDOWS_STAY_AWAKE}); [Console]::In.ReadToEnd()`,
    {
      OSTRAL_IMPORT:
        '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);',
    },
  );
}

export function createSystemPower({ reportFailure }: Pick<HostOptions, 'reportFailure'>): PowerFacet {
  let lastId = 0;
  return {
    preventDisplaySleep() {
      const { command, args, env } = holdCommand(process.platform);
      const hold = spawn(command, args, {
        env: { ...process.env, ...env },
        stdio: ['pipe', 'ignore', 'ignore'],
        windowsHide: true,
      });
      // Without a listener, a missing command would bring down this process.
      hold.once('error', (error) => reportFailure('Could not keep the display awake:', error));
      return {
        id: ++lastId,
        // A failed start leaves no pid. After `stop` this is false at once, even if the child
        // takes a moment to end.
        isStarted: () => hold.pid !== undefined && hold.exitCode === null && !hold.stdin.destroyed,
        stop: () => void hold.stdin.destroy(),
      };
    },
  };
}
