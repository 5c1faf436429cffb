/*
 * Uploads a session to the backend behind a link, replaces the copy there and takes the link down
 * again. The exported functions pass an operation to withShareOperation, which resolves the
 * session, queues the operation behind the session's previous one and turns a thrown error into a
 * refusal. When a link appears or goes, persistShareStatus brings the session, its stored metadata
 * and the listeners into line. A set sharedId means that a share exists, so it is read only once
 * the operation before has settled.
 */
import type { CommandRefusal, ShareResult } from '@ostral/core/sessions/session-command';
import { z } from 'zod';
import { buildUrl, jsonRequest } from '../../backend/api-client';
import type { BackendFetch } from '../../backend/backend-fetch';
import { failureMessage } from '../../ipc/failure-message';
import { withAsyncOperation } from '../async-operation';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { buildSharePayload } from './share-payload';

const SHARES_PATH = '/s/api';
const TOO_LARGE = 'Session file is too large to share';
const SHARE_GONE = 'Shared session no longer exists';

/**
 * An empty id would count as not shared in the checks on sharedId, so parse throws on it and the
 * share ends as a refusal.
 */
const createdShare = z.object({ url: z.string().min(1), id: z.string().min(1) });

type Context = Pick<SessionContext, 'sessions' | 'store' | 'events' | 'log'> & {
  services: { backendFetch: BackendFetch };
};
type ShareOperation = (
  context: Context,
  session: SessionInstance,
  backendFetch: BackendFetch,
) => Promise<ShareResult>;

const refuse = (error: string): CommandRefusal => ({ success: false, error });
const sharePath = (id: string) => buildUrl(`${SHARES_PATH}/{id}`, { id });

/** Operations on a session take turns: two first shares at once would leave a link that nobody can revoke. */
const lastOperations = new WeakMap<SessionInstance, Promise<unknown>>();

async function withShareOperation(
  context: Context,
  sessionId: string,
  operation: ShareOperation,
): Promise<ShareResult> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return refuse('Session not found');
  const { backendFetch } = context.services;

  // Fulfils even when the operation fails, since the catch answers with a refusal. The next
  // operation hangs on with a plain then, which a rejected predecessor would skip.
  const run = () =>
    withAsyncOperation(context, session, () => operation(context, session, backendFetch)).catch(
      (error: unknown) => {
        context.log.error('Share operation error:', error);
        return refuse(failureMessage(error, '') || 'Unknown error');
      },
    );
  // Nothing is awaited between reading the last operation and storing this one, so two calls in a
  // row cannot both follow the same predecessor.
  const result = lastOperations.get(session)?.then(run) ?? run();
  lastOperations.set(session, result);
  return result;
}

async function persistShareStatus(
  context: Context,
  session: SessionInstance,
  share?: z.output<typeof createdShare>,
): Promise<void> {
  // Without a share both keys are still present, holding undefined, which clears the fields on the
  // session and in the stored metadata.
  const updates = { sharedUrl: share?.url, sharedId: share?.id };
  Object.assign(session, updates);
  try {
    const address = { workspaceRootPath: session.workspace.rootPath, sessionId: session.id };
    // A missing sidecar is only logged, and the operation still succeeds. An error thrown here
    // reaches the caller as a refusal, after the event below has been sent.
    if ((await context.store.persistSessionMetadataPatch({ ...address, updates })) === 'missing_sidecar') {
      context.log.warn('Share status update skipped because session sidecar is missing:', session.id);
    }
  } finally {
    // The backend has changed either way, and the user needs to see a live link to revoke it.
    context.events.sendUpdate(session, {
      kind: 'share_status',
      sharedUrl: share?.url ?? null,
      sharedId: share?.id ?? null,
    });
  }
}

const create: ShareOperation = async (context, session, backendFetch) => {
  const payload = await buildSharePayload(context.store, session);
  if (!payload) return refuse('Session file not found');
  const response = await backendFetch(SHARES_PATH, jsonRequest('POST', payload));
  if (!response.ok) {
    context.log.error(`Share failed with status ${response.status}`);
    return refuse(response.status === 413 ? TOO_LARGE : 'Failed to upload session');
  }
  const share = createdShare.parse(await response.json());
  await persistShareStatus(context, session, share);
  context.log.info(`Session ${session.id} shared`);
  return { success: true, url: share.url };
};

const update: ShareOperation = async (context, session, backendFetch) => {
  const { sharedId, sharedUrl } = session;
  if (!sharedId) return refuse('Session not shared');
  const payload = await buildSharePayload(context.store, session);
  if (!payload) return refuse('Session file not found');
  const response = await backendFetch(sharePath(sharedId), jsonRequest('PUT', payload));
  if (response.ok) {
    context.log.info(`Share of session ${session.id} updated`);
    return { success: true, url: sharedUrl };
  }
  context.log.error(`Update share failed with status ${response.status}`);
  // Only a 404 shows that the link is gone. After another failure it may still be live, so
  // sharedId stays for a retry or a revoke.
  if (response.status !== 404)
    return refuse(response.status === 413 ? TOO_LARGE : 'Failed to update shared session');
  // Clearing sharedId also tells shareToViewer to create a new share instead of returning this
  // refusal.
  await persistShareStatus(context, session);
  return refuse(SHARE_GONE);
};

const revoke: ShareOperation = async (context, session, backendFetch) => {
  if (!session.sharedId) return refuse('Session not shared');
  const response = await backendFetch(sharePath(session.sharedId), { method: 'DELETE' });
  // A 404 counts as revoked: the link is gone already, and a refusal would keep it on the session.
  if (!response.ok && response.status !== 404) {
    context.log.error(`Revoke failed with status ${response.status}`);
    return refuse('Failed to revoke share');
  }
  await persistShareStatus(context, session);
  context.log.info(`Share of session ${session.id} revoked`);
  return { success: true };
};

/**
 * Unlike revoke, this leaves sharedId and the stored metadata as they are and sends no event, as
 * the session is about to be deleted.
 */
const withdraw: ShareOperation = async (_context, session, backendFetch) => {
  const response = await backendFetch(sharePath(session.sharedId ?? ''), { method: 'DELETE' });
  return response.ok || response.status === 404 ? { success: true } : refuse(`HTTP ${response.status}`);
};

/** Before a session is deleted, since nobody could take its link down afterwards. */
export async function withdrawShare(context: Context, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  // The link of a share that is still under way is not known yet.
  await (session && lastOperations.get(session));
  if (!session?.sharedId) return;
  const result = await withShareOperation(context, sessionId, withdraw);
  if (!result.success)
    throw new Error(`Its shared link could not be taken down (${result.error}). Please try again.`);
}

/** A session that is shared already keeps its link and gets a fresh copy behind it. */
export function shareToViewer(context: Context, sessionId: string): Promise<ShareResult> {
  return withShareOperation(context, sessionId, async (_, session, backendFetch) => {
    const updated = session.sharedId ? await update(context, session, backendFetch) : undefined;
    // If the update met a 404, sharedId has been cleared by now and a new share gets a new link.
    // After a 413 or a 500 it is still set, so the refusal is returned and the old link is not
    // replaced.
    return updated && session.sharedId ? updated : create(context, session, backendFetch);
  });
}

export function updateShare(context: Context, sessionId: string): Promise<ShareResult> {
  return withShareOperation(context, sessionId, update);
}

export function revokeShare(context: Context, sessionId: string): Promise<ShareResult> {
  return withShareOperation(context, sessionId, revoke);
}
