import type { Hono } from 'hono';
import type { AccountStore } from './account/account-store';
import type { TokenService } from './account/token-service';
import type { SignInAttempts } from './sign-in/sign-in-attempts';
import type { Database } from './storage/database';
import type { Vault } from './storage/vault';
import type { Upstreams } from './upstreams';

export interface BackendContext {
  /** The backend's own origin, such as "http://127.0.0.1:32273". */
  url: string;
  dataDir: string;
  resourcesDir: string;
  /** The port on which the app waits for a sign-in to come back. */
  appReturnPort: number;
  /** The workspaces that the app has on disk. */
  appWorkspaces(): readonly { id: string; name: string }[];
  /** Set only in test runs, where it opens the seeding endpoints. */
  testSecret: string | undefined;
  /** Where the variables that the owner's settings name are looked up. */
  env: Record<string, string | undefined>;
  db: Database;
  /** Seals what must not be stored in the clear. */
  vault: Vault;
  accounts: AccountStore;
  tokens: TokenService;
  signIns: SignInAttempts;
  upstreams: Upstreams;
  /** Aborts when the backend stops. */
  stopped: AbortSignal;
}

/** One family of endpoints, with the tables it keeps. Routes are registered under their full paths. */
export interface Family {
  name: string;
  /** SQL scripts, each applied once and in order. Append; never edit one that has shipped. */
  migrations?: readonly string[];
  /** Routes that demand the owner's token. */
  routes?(app: Hono, context: BackendContext): void;
  /** Routes that anyone on this machine can reach. Each must bring its own proof, or reveal nothing. */
  publicRoutes?(app: Hono, context: BackendContext): void;
}
