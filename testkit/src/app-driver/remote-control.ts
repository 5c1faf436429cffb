import type { Host } from '@ostral/host/host';
import type { ScriptedDesktop } from '../scripted-desktop';
import { ScriptedForeground } from '../scripted-foreground';

/** What a function that a test runs in the main process is given. */
export interface MainContext {
  host: Host;
  desktop: ScriptedDesktop;
  /** What the floating sprite follows, in an application started with OSTRAL_E2E_FOREGROUND=1. */
  foreground: ScriptedForeground;
  /** Keeps what one such function leaves for the next. */
  notes: unknown[];
}

export interface RemoteCall {
  id: number;
  source: string;
  arg: unknown;
}

export type RemoteReply = { id: number; value: unknown } | { id: number; error: string };

/** Lets the test that started this process run functions in it. Only the tests' own entries call this. */
export function acceptRemoteControl(
  host: Host,
  desktop: ScriptedDesktop,
  foreground = new ScriptedForeground(),
): void {
  const context: MainContext = { host, desktop, foreground, notes: [] };
  process.on('message', async ({ id, source, arg }: RemoteCall) => {
    try {
      process.send?.({ id, value: await new Function(`return ${source}`)()(context, arg) });
    } catch (error) {
      process.send?.({ id, error: String(error) });
    }
  });
  process.on('disconnect', () => host.app.exit(1));
}
