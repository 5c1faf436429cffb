import { once } from 'node:events';
import { chmodSync, mkdirSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import { AccountStore } from './account/account-store';
import { TokenService } from './account/token-service';
import { FAMILIES } from './families';
import type { BackendContext } from './family';
import { answerError, notFound } from './http/api-error';
import { limitBody, requireOwnOrigin, requireToken } from './http/guards';
import { SignInAttempts } from './sign-in/sign-in-attempts';
import { Database } from './storage/database';
import { Vault } from './storage/vault';
import { Upstreams } from './upstreams';
import { adoptAppWorkspaces } from './workspaces/workspace-store';

/** Routes without a token read their body into the app's own memory, where a stranger must not fill it. */
const PUBLIC_BODY_LIMIT_MIB = 1;

export interface LocalBackendOptions {
  dataDir: string;
  resourcesDir: string;
  /** 0 takes a free one. */
  port: number;
  appReturnPort: number;
  /** Where the variables that the owner's settings name are looked up. */
  env: Record<string, string | undefined>;
  appWorkspaces?: BackendContext['appWorkspaces'];
  testSecret?: string;
}

export interface LocalBackend {
  url: string;
  context: BackendContext;
  /** Call before the app opens a URL in the browser: only a sign-in announced this way is honoured. */
  noteOpenedUrl(url: string): void;
  stop(): Promise<void>;
}

/** Rejects when the port is taken. The app must then not start, or its token would go to a stranger. */
export async function startLocalBackend(options: LocalBackendOptions): Promise<LocalBackend> {
  const server = createServer();
  // Idle connections are the client's to close. After a stall, a time-out here would cut off a request just sent.
  server.keepAliveTimeout = 0;
  const port = await listen(server, options.port);
  const stopping = new AbortController();
  let context: BackendContext;
  try {
    context = openContext(options, `http://127.0.0.1:${port}`, stopping.signal);
    adoptAppWorkspaces(context);
  } catch (error) {
    server.close();
    throw error;
  }
  // The backend shares a process with the app, whose Request and Response must stay the platform's own.
  server.on('request', getRequestListener(createApp(context, port).fetch, { overrideGlobalObjects: false }));

  return {
    url: context.url,
    context,
    noteOpenedUrl: (url) => context.signIns.noteOpenedUrl(url),
    async stop() {
      if (stopping.signal.aborted) return;
      stopping.abort();
      const closed = once(server.close(), 'close');
      server.closeAllConnections();
      await closed;
      context.db.close();
    },
  };
}

async function listen(server: Server, port: number): Promise<number> {
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening');
  } catch (cause) {
    throw new Error(
      `Ostral's local backend cannot listen on port ${port}. Close the program that uses it, or set OSTRAL_BACKEND_PORT to a free port.`,
      { cause },
    );
  }
  return (server.address() as AddressInfo).port;
}

function openContext(options: LocalBackendOptions, url: string, stopped: AbortSignal): BackendContext {
  const { dataDir, resourcesDir, appReturnPort, appWorkspaces = () => [], testSecret, env } = options;
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  // Also where the owner made the folder first, to put the settings in it.
  chmodSync(dataDir, 0o700);
  const vault = new Vault(join(dataDir, 'master.key'));
  const db = Database.open(join(dataDir, 'backend.sqlite'), FAMILIES);
  return {
    url,
    dataDir,
    resourcesDir,
    appReturnPort,
    appWorkspaces,
    testSecret,
    env,
    db,
    vault,
    accounts: new AccountStore(db, vault),
    tokens: new TokenService(db, vault.signingKey),
    signIns: new SignInAttempts(url),
    upstreams: new Upstreams(join(dataDir, 'settings.json'), env),
    stopped,
  };
}

function createApp(context: BackendContext, port: number): Hono {
  const app = new Hono();
  app.onError(answerError);
  app.notFound((c) => answerError(notFound(`The endpoint ${c.req.method} ${c.req.path}`), c));
  app.use(requireOwnOrigin(port));
  for (const path of ['/auth/*', '/signin', '/docs/*'])
    app.use(path, limitBody(PUBLIC_BODY_LIMIT_MIB, 'A request'));
  for (const family of FAMILIES) family.publicRoutes?.(app, context);
  app.use(requireToken(context.tokens));
  for (const family of FAMILIES) family.routes?.(app, context);
  return app;
}
