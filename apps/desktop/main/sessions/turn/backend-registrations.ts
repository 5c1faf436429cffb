/*
 * Tells the backend of a session and of the message behind a turn's model calls, and starts one
 * more registration once onboarding is done. The first two go through one POST helper that throws
 * on any status outside 200 to 299. Its callers turn that into a logged warning, so a refused
 * request does not stop the turn. A trace is sent only after the session's own registration has
 * settled.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import { getSetting } from '@ostral/shared/config/settings';
import { jsonRequest } from '../../backend/api-client';
import type { BackendFetch } from '../../backend/backend-fetch';
import { recordDesktopCompleteRegistration } from '../../config-migrations/complete-registration';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { sessionKind } from '../session-kind';

/** Registrations are bookkeeping: past this wait they finish in the background while the user's work goes on. */
const REGISTRATION_WAIT_MS = 250;
/**
 * Counted per request from when it is sent, so a trace can still arrive long after its turn
 * stopped waiting.
 */
const REQUEST_TIMEOUT_MS = 15_000;

async function register(
  backendFetch: BackendFetch,
  path: string,
  body: object,
  failure: string,
): Promise<void> {
  const response = await backendFetch(path, {
    ...jsonRequest('POST', body),
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
  });
  // Read to the end before the status check, so that the body of a refusal is consumed too.
  await response.arrayBuffer();
  if (!response.ok) throw new Error(`${failure}: ${response.status}`);
}

/** Never fails. */
export async function syncDesktopSessionRegistryForSessionInstance(
  { services: { backendFetch }, log }: SessionContext,
  session: SessionInstance,
): Promise<void> {
  const body = {
    sessionId: session.id,
    workspaceId: session.workspace.id,
    kind: sessionKind(session),
    label: session.label,
  };
  try {
    await register(
      backendFetch,
      '/api/v1/desktop-session-registry',
      body,
      'desktop session registry upsert failed',
    );
  } catch (error) {
    log.warn(`Failed to sync desktop session registry for session ${session.id}:`, error);
  }
}

interface TurnTrace {
  userMessageUuid: string;
  otelTraceId: string;
  /** The backend is to know the session first. */
  sessionRegistered: Promise<void>;
}

async function registerTrace(
  context: SessionContext,
  session: SessionInstance,
  { userMessageUuid, otelTraceId, sessionRegistered }: TurnTrace,
): Promise<boolean> {
  const { backendFetch } = context.services;
  // Outside the try: the promise must not reject, or the error reaches the caller instead of
  // false.
  await sessionRegistered;
  const body = { otelTraceId, userMessageUuid, workspaceId: session.workspace.id, sessionId: session.id };
  try {
    await register(
      backendFetch,
      '/api/v1/model-call-user-message-traces',
      body,
      'model call user message trace register failed',
    );
    return true;
  } catch (error) {
    context.log.warn(`Failed to register model call user message trace for session ${session.id}:`, error);
    return false;
  }
}

/** Lets the backend attribute the turn's model calls to its message. False unless it has accepted that in time. */
export async function registerModelCallUserMessageTraceForTurn(
  context: SessionContext,
  session: SessionInstance,
  trace: TurnTrace,
): Promise<boolean> {
  // The wait covers both steps: if the session takes 200 ms, 50 ms remain for the trace. After
  // that the result is false, though the request goes on and may yet succeed.
  return (await withDeadline(registerTrace(context, session, trace), REGISTRATION_WAIT_MS)) ?? false;
}

export function registerCompletedTurn(
  { services: { backendFetch }, log }: SessionContext,
  session: SessionInstance,
): void {
  if (getSetting('onboardingStep') !== 'done') return;
  // Not awaited, so the catch is what keeps a failure from becoming an unhandled rejection.
  recordDesktopCompleteRegistration(backendFetch).catch((error: unknown) =>
    log.warn(`Failed to record desktop complete registration for session ${session.id}:`, error),
  );
}
