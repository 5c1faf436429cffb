/*
 * Creates a session in three stages: it settles the model, has the store create a record under the
 * workspace's folder, and builds the live instance that the manager keeps. The options split on
 * the way: the connection and the system prompt preset bypass the record and go to the instance.
 * The instance is registered in the context before it is persisted, and the caller gets a snapshot
 * of it.
 */
import { clampContextWindowBeforeCompactionForModel } from '@ostral/core/models/context-windows';
import { FACTORY_DEFAULT_MODEL, isMorphRouterModelId } from '@ostral/core/models/model-registry';
import { resolveSessionModelSelection } from '@ostral/core/models/model-selection';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { getSetting } from '@ostral/shared/config/settings';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { clearSessionImageModel } from '@ostral/shared/session-tools/session-image-model';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { requireStoredConfig } from '../../config/require-stored-config';
import { buildNewSessionInstance } from '../build-session-instance';
import type { SessionContext } from '../session-context';
import { syncDesktopSessionRegistryForSessionInstance } from '../turn/backend-registrations';

function chooseModel({ model: explicitModel, llmConnection }: CreateSessionOptions) {
  const selection = resolveSessionModelSelection({
    explicitModel,
    connectionDefaultModel: resolveSessionConnection(llmConnection)?.defaultModel,
    factoryDefaultModel: FACTORY_DEFAULT_MODEL,
  });
  // A router's id is kept as it was selected, not replaced by the model that the selection
  // resolved to. The clamp below must get this same id, since the limit depends on the model.
  const model = isMorphRouterModelId(selection.selectionId) ? selection.selectionId : selection.model;
  return {
    model,
    advisorModel: selection.advisorModel,
    contextWindowBeforeCompaction: clampContextWindowBeforeCompactionForModel({
      modelId: model,
      contextWindowBeforeCompaction: getSetting('defaultContextWindowBeforeCompaction'),
    }),
  };
}

/** Emits no event: telling the windows is the caller's choice. */
export async function createSession(
  context: SessionContext,
  workspaceNameOrId: string,
  options: CreateSessionOptions = {},
): Promise<SessionSnapshot> {
  requireStoredConfig();
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId);
  // Thrown before the store is called, so an unknown workspace leaves no record behind.
  if (!workspace) throw new Error(`Workspace ${workspaceNameOrId} not found`);
  const { llmConnection, systemPromptPreset, ...stored } = options;
  const modelSettings = chooseModel(options);
  // The chosen settings are spread after the options, so that they win over the raw model in
  // those. An empty default directory in the workspace's configuration becomes undefined and
  // counts as none.
  const record = await context.store.createSession(workspace.rootPath, {
    ...stored,
    ...modelSettings,
    workspaceDefaultWorkingDirectory:
      loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory || undefined,
  });
  // Without a connection in the options the binding is marked as inherited, rather than fixed to
  // the one that chooseModel consulted for its default model.
  const session = buildNewSessionInstance(workspace, record, {
    connectionBinding: llmConnection ? { kind: 'preferred', slug: llmConnection } : { kind: 'inherited' },
    effort: options.effort ?? getSetting('defaultEffort'),
    systemPromptPreset,
  });

  context.sessions.set(session.id, session);
  clearSessionImageModel(session.id);
  // Also indexes it. A reload from disk before the first message would otherwise lose the binding and the effort.
  context.persistSession(session);
  context.services.trackEvent('desktop_session_created', {
    session_id: session.id,
    workspace_id: workspace.id,
    effort: session.effort ?? 'default',
    has_working_directory: Boolean(record.workingDirectory),
    hidden: Boolean(options.hidden),
  });
  // The user waits for the chat, and nothing needs its registration before the first turn, which sees to it again.
  void syncDesktopSessionRegistryForSessionInstance(context, session);
  return context.events.buildSessionSnapshot(session);
}
