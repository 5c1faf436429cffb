/*
 * Wraps the backend's endpoints for connecting and disconnecting apps and for labelling an
 * account. A connection begins with `start`, and the `requestId` from its reply is what `status`
 * and `cancel` take. Replies are parsed leniently, so a caller must expect any field to be
 * missing. A refused `start` throws a `BackendConnectError` with status and code, while the other
 * methods throw a plain `Error`.
 */
import { z } from 'zod';
import { jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';

export interface AccountIdentity {
  accountLabel?: string;
  selfIdentifiers?: string[];
}

interface AccountAddress {
  workspaceId: string;
  slug: string;
  accountIndex?: number;
}

const text = z.string().optional().catch(undefined);
const accountIndex = z.number().optional().catch(undefined);
/**
 * The catch on each field loses only that field, and the outer one covers a body that is not an
 * object. An `error` of 5 beside a `detail` of 'x' leaves just the detail.
 */
const failureBody = z.object({ error: text, detail: text }).catch({});
const startBody = z
  .object({
    status: text,
    requestId: text,
    redirectUrl: text,
    sourceId: text,
    accountIndex,
    /** The account was there before. Not every backend says so. */
    isRenewed: z.boolean().optional().catch(undefined),
  })
  .catch({});
const statusBody = z.object({ status: text, accountIndex }).catch({});

/**
 * An error reply need not be JSON. It then counts as empty, and the callers fall back on the
 * status.
 */
const readFailure = async (response: Response) => failureBody.parse(await response.json().catch(() => ({})));

export class BackendConnectError extends Error {
  constructor(
    readonly status: number,
    readonly code?: string,
    readonly detail?: string,
  ) {
    // The most specific text wins: the detail, then the code, then for example `HTTP 502`.
    super(detail ?? code ?? `HTTP ${status}`);
  }
}

export type ConnectApi = ReturnType<typeof createConnectApi>;

/** The backend's endpoints for connecting apps. Unlike most, they answer without an envelope. */
export function createConnectApi(backendFetch: BackendFetch) {
  const post = (path: string, body: object) => backendFetch(`/api/v1/${path}`, jsonRequest('POST', body));
  return {
    async start(body: { slug: string; workspaceId: string; sourceId?: string } & AccountIdentity) {
      const response = await post('connect', body);
      // A successful reply that is not JSON still rejects here, since `startBody` forgives only a
      // wrong shape.
      if (response.ok) return startBody.parse(await response.json());
      const { error, detail } = await readFailure(response);
      throw new BackendConnectError(response.status, error, detail);
    },

    async status(requestId: string) {
      const response = await post('connect/status', { requestId });
      if (!response.ok) throw new Error(`Connect status poll failed: ${response.status}`);
      return statusBody.parse(await response.json());
    },

    async cancel(requestId: string): Promise<void> {
      const response = await post('connect/cancel', { requestId });
      if (!response.ok) throw new Error(`Connect cancellation failed: ${response.status}`);
    },

    async disconnect(account: AccountAddress): Promise<void> {
      const response = await post('disconnect', account);
      // A 404 counts as done, so disconnecting an account that the backend no longer knows does
      // not fail.
      if (!response.ok && response.status !== 404) throw new Error(`Disconnect failed: ${response.status}`);
    },

    async updateLabel(body: AccountAddress & { label: string | null }): Promise<void> {
      const response = await backendFetch('/api/v1/workspace-source/label', jsonRequest('PATCH', body));
      if (response.ok) return;
      throw new Error(`Failed to update label: ${(await readFailure(response)).error ?? response.status}`);
    },
  };
}
