import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Account, ModelAccess } from '@ostral/local-backend/account/account-store';
import type { TokenPair } from '@ostral/local-backend/account/token-service';
import { AppAccounts } from '@ostral/local-backend/connectors/app-account-store';
import { type LocalBackend, type LocalBackendOptions, startLocalBackend } from '@ostral/local-backend/server';
import { admitOwner } from '@ostral/local-backend/sign-in/sign-in-family';
import type { UpstreamName } from '@ostral/local-backend/upstreams';
import { listWorkspaces } from '@ostral/local-backend/workspaces/workspace-store';
import { onTestFinished } from 'vitest';
import { type LoopbackApp, startLoopbackApp } from './connected-app';
import { tempDir } from './temp-dir';

export interface SignedInBackend extends LocalBackend {
  account: Account;
  tokens: TokenPair;
  workspaceId: string;
  /** A request with the owner's token. */
  fetch(path: string, init?: RequestInit): Promise<Response>;
  /** A JSON request with the owner's token. */
  send(method: string, path: string, body?: unknown): Promise<Response>;
  /** Lists a loopback MCP server as an app and connects one account of it. */
  connectApp(options: Parameters<typeof startLoopbackApp>[1]): Promise<LoopbackApp>;
  /** One more account of an app, such as backends have whose apps are signed in to. Here an app has only one. */
  addAccount(slug: string, selfIdentifiers?: string[]): void;
  setUpstreams(upstreams: Partial<Record<UpstreamName, { url: string; keyVariable?: string }>>): void;
}

/** The real local backend with nobody signed in. It stops when the running test ends. */
export async function startEmptyBackend(options: Partial<LocalBackendOptions> = {}): Promise<LocalBackend> {
  const backend = await startLocalBackend({
    dataDir: tempDir(),
    resourcesDir: fileURLToPath(new URL('../../resources', import.meta.url)),
    port: 0,
    appReturnPort: 0,
    env: {},
    ...options,
  });
  onTestFinished(() => backend.stop());
  return backend;
}

/** The real local backend with its owner signed in. Given `model`, its proxy leads there. */
export async function startSignedInBackend({
  model,
  ...options
}: Partial<LocalBackendOptions> & { model?: ModelAccess } = {}): Promise<SignedInBackend> {
  const backend = await startEmptyBackend(options);
  const { context } = backend;
  const account = admitOwner(context, 'Ada Lovelace');
  if (model) context.accounts.setModelAccess(model);
  const tokens = await context.tokens.issue(account);

  const authorized = (path: string, init: RequestInit = {}) => {
    const headers = new Headers(init.headers);
    headers.set('authorization', `Bearer ${tokens.access_token}`);
    return fetch(new URL(path, backend.url), { ...init, headers });
  };
  const workspaceId = listWorkspaces(context.db)[0]?.id ?? '';
  const send = (method: string, path: string, body?: unknown) =>
    authorized(path, { method, headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) });
  return {
    ...backend,
    account,
    tokens,
    workspaceId,
    fetch: authorized,
    send,
    async connectApp(options) {
      const app = await startLoopbackApp(context.dataDir, options);
      onTestFinished(app.close);
      const response = await send('POST', '/api/v1/connect', { workspaceId, slug: options.slug });
      if (!response.ok) throw new Error(await response.text());
      return app;
    },
    addAccount: (slug, selfIdentifiers) =>
      void new AppAccounts(context.db, workspaceId, slug).connect({ selfIdentifiers }),
    setUpstreams: (upstreams) => writeFileSync(context.upstreams.settingsFile, JSON.stringify({ upstreams })),
  };
}
