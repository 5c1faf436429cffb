/*
 * Changes a session's model, effort, compaction window and image model: first on the session in
 * memory, then on its agent or in a registry, then on disk and in the windows. Model and window
 * hang together, since a new model can hold less, so both paths clamp the window against the same
 * resolved model. A change of model is written as a sidecar patch and sent as a whole new session,
 * while the other setters go through `saveBasics`. An id that resolves to no session is ignored.
 */
import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import { clampContextWindowBeforeCompactionForModel } from '@ostral/core/models/context-windows';
import { type EffortLevel, FACTORY_DEFAULT_THINKING } from '@ostral/core/models/effort';
import {
  isMorphRouterModelId,
  MORPH_ROUTER_MODEL_ID,
  OPUS_MODEL_ID,
} from '@ostral/core/models/model-registry';
import {
  resolveRuntimeModelSelection,
  resolveSessionModelSelection,
} from '@ostral/core/models/model-selection';
import {
  CURRENT_SESSION_SCHEMA_VERSION,
  getSelectedSessionConnectionSlug,
  isSessionConnectionBound,
} from '@ostral/core/sessions/session-binding';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { setSessionImageModel as registerImageModel } from '@ostral/shared/session-tools/session-image-model';
import { staysOnConnection } from '../connections/set-session-connection';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { patchSidecar, saveBasics, trackSessionEvent } from './session-changes';

/**
 * The two fields that decide which model runs, so a plain object with them can be clamped for as
 * well as a session.
 */
type ModelChoice = Pick<SessionInstance, 'model' | 'connectionBinding'>;

/** The model that the engine runs for the session, before any routing. */
function resolveEffectiveModelForContextWindow({ model, connectionBinding }: ModelChoice): string {
  const connection = resolveSessionConnection(getSelectedSessionConnectionSlug(connectionBinding));
  const { selectionId } = resolveSessionModelSelection({
    explicitModel: model,
    connectionDefaultModel: connection?.defaultModel,
  });
  // Falls back in steps: the session's own model, the connection's default, and Opus when the
  // connection resolves the selection to nothing. Callers thus get a concrete id in any case.
  return resolveModelOn(connection, selectionId) ?? OPUS_MODEL_ID;
}

/** The largest allowed compaction window, up to the given one, that the session's model can hold. */
export function clampContextWindowForSession(
  session: ModelChoice,
  window: number | undefined,
): number | undefined {
  // Undefined means automatic and has to stay so; a clamped number in its place would pin the
  // window.
  if (window === undefined) return undefined;
  return clampContextWindowBeforeCompactionForModel({
    modelId: resolveEffectiveModelForContextWindow(session),
    contextWindowBeforeCompaction: window,
  });
}

/**
 * A running turn finishes on its model. Without a model the session follows its connection's default. Throws for a
 * model of a connection that the session cannot change to.
 */
export async function updateSessionModel(
  context: SessionContext,
  sessionId: string,
  model: string | null,
  connectionSlug?: string,
): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  // Without a slug, or with the one already selected, the binding and the credential snapshot stay
  // untouched.
  const isOtherConnection =
    connectionSlug && connectionSlug !== getSelectedSessionConnectionSlug(session.connectionBinding);
  if (isOtherConnection) {
    // Thrown before any field is set, so a refused change leaves the session as it was.
    if (isSessionConnectionBound(session.connectionBinding) && staysOnConnection(session))
      throw new Error('This chat stays on its connection. Start a new chat to use a model of another one.');
    session.connectionBinding = { kind: 'preferred', slug: connectionSlug };
    // An agent that runs on the one before is replaced at the next send.
    session.agentCredentialSnapshot = undefined;
    session.sessionSchemaVersion = CURRENT_SESSION_SCHEMA_VERSION;
  }
  // Auto is stored as itself, so that each turn is routed.
  session.model = isMorphRouterModelId(model)
    ? MORPH_ROUTER_MODEL_ID
    : resolveRuntimeModelSelection(model).model;
  // The advisor goes with any model change, here as well as on the agent and in the sidecar below.
  session.advisorModel = undefined;
  const previousWindow = session.contextWindowBeforeCompaction;
  // Must follow the new model and binding, because the clamp reads both from the session. If the
  // window was 400,000 and the new model holds 200,000, at most 200,000 is kept, and going back to
  // the former model does not bring the larger one back.
  const window = clampContextWindowForSession(session, previousWindow);
  session.contextWindowBeforeCompaction = window;

  // The agent gets the resolved id, since the session's own field may be empty and stand for the
  // connection's default.
  session.agent?.setModel(resolveEffectiveModelForContextWindow(session));
  session.agent?.setAdvisorModel(undefined);
  if (window !== previousWindow) session.agent?.setContextWindowBeforeCompaction(window);

  // Awaited, so the windows get the replacement only after this write has succeeded.
  await patchSidecar(context, session, {
    model: session.model,
    advisorModel: undefined,
    connectionBinding: session.connectionBinding,
    contextWindowBeforeCompaction: window,
  });
  // The replacement carries the transcript, and one that was never loaded would blank the chat.
  await context.ensureMessagesLoaded(session);
  context.events.emitSessionReplacement(session);
  context.log.info(`Session ${session.id} model updated to: ${session.model ?? '(global config)'}`);
}

/** No level turns thinking off. */
export function setSessionEffort(
  context: SessionContext,
  sessionId: string,
  effort: EffortLevel | undefined,
): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  // Comes before the assignment, because `from_level` reads the old value. An unset effort is
  // reported as the factory default, on either side.
  trackSessionEvent(context, session, 'desktop_thinking_level_changed', {
    from_level: session.effort ?? FACTORY_DEFAULT_THINKING,
    to_level: effort ?? FACTORY_DEFAULT_THINKING,
  });
  session.effort = effort;
  session.agent?.setEffort(effort);
  saveBasics(context, session, { effort: effort ?? null });
  context.log.info(`Session ${session.id}: effort set to ${effort}`);
}

/**
 * The clamped size, not the requested one, goes to the agent, the disk and the windows. Undefined
 * sets the window back to automatic.
 */
export function setSessionContextWindowBeforeCompaction(
  context: SessionContext,
  sessionId: string,
  requested: number | undefined,
): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  const window = clampContextWindowForSession(session, requested);
  session.contextWindowBeforeCompaction = window;
  session.agent?.setContextWindowBeforeCompaction(window);
  saveBasics(context, session, { contextWindowBeforeCompaction: window ?? null });
  context.log.info(`Session ${session.id}: context window before compaction set to ${window ?? 'auto'}`);
}

/**
 * The agent is not told directly: the choice is registered under the session's id for the session
 * tools.
 */
export function setSessionImageModel(context: SessionContext, sessionId: string, imageModel: string): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  session.imageModel = imageModel;
  registerImageModel(session.id, imageModel);
  saveBasics(context, session, { imageModel });
  context.log.info(`Session ${session.id}: image model set to ${imageModel}`);
}
