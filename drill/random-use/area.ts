import type { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import type { Dice } from '@ostral/testkit/dice';

/** Whoever uses the application. The window changes with each restart, and the dice with each action. */
export interface User {
  client: BridgeClient;
  dice: Dice;
  readonly workspaceId: string;
  /** Never the same twice, so that whatever holds it can be found. */
  newWord(): string;
}

/** One part of the application, and what the user knows to be in it. */
export interface Area {
  /** How often each is done, and how. The answer says to what, for the log. */
  actions: Record<string, [share: number, act: () => Promise<string | undefined>]>;
  /** Fails when something that the user knows is gone, doubled or changed. */
  check(): Promise<void>;
}
