/*
 * Decides which tool channels one turn gets and what each is bound to, as plain data and without
 * creating a server. ChannelBindings ties each channel key to the shape of its binding, and
 * ProductToolContract derives the union of contracts from it. The builder writes down a fixed list
 * of candidates, lets those drop out whose service or gate is false, and returns the rest in the
 * order of the list.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { ChatPlace } from '../../sessions/chosen-folder';
import type { ActionCardOffer, TasksServerContext } from '../ports';

/** Which side owns a channel's logic. */
type ToolOwner = 'backend-control-plane' | 'local-sdk-bridge' | 'desktop-host' | 'shared-client-projection';

export interface TasksBinding {
  kind: 'tasks';
  contextKind: TasksServerContext['kind'];
  workspaceId: string;
  sessionId: string;
  /**
   * Present only when contextKind is 'taskAttached'. For that kind taskContextFromContract throws
   * if it is missing.
   */
  taskId?: string;
}

/** What each tool channel is bound to. The agent sees a channel's tools as "mcp__<key>__<tool>". */
interface ChannelBindings {
  preferences: { kind: 'user-preferences' };
  session: { kind: 'session'; sessionId: string; workspaceId: string; workspaceRootPath: string };
  automations: { kind: 'workspace'; workspaceId: string };
  connectors: { kind: 'connector-code-execution'; workspaceId: string; sessionId: string };
  tasks: TasksBinding;
  mobile_log: { kind: 'heartbeat'; workspaceId: string };
  mobile_log_read: { kind: 'workspace'; workspaceId: string };
  files: { kind: 'desktop-filesystem' };
  action_cards: {
    kind: 'action-cards';
    workspaceId: string;
    sessionId: string;
    traceId: string;
    offer: ActionCardOffer;
  };
}

/**
 * Indexing the mapped type by its own keys gives a discriminated union: a check of `key` narrows
 * `binding`, and a key paired with another channel's binding does not compile. A channel added to
 * ChannelBindings joins the union by itself.
 */
export type ProductToolContract = {
  [Key in keyof ChannelBindings]: { key: Key; owner: ToolOwner; binding: ChannelBindings[Key] };
}[keyof ChannelBindings];

/** The product's in-process tool servers of one turn, at most one for each channel. */
export interface ProductToolPlan {
  contracts: ProductToolContract[];
}

export interface ToolPlanSession extends ChatPlace {
  todoTaskId?: string;
  sourceOverrides?: readonly string[];
  entries: readonly SessionEntry[];
}

interface ToolPlanInput {
  session: ToolPlanSession;
  traceId: string;
  /**
   * One flag can serve several channels: 'backend' is needed by connectors and by both mobile log
   * channels.
   */
  availableServices: Record<'automations' | 'tasks' | 'backend' | 'files' | 'actionCards', boolean>;
  featureGates: Record<'tasks' | 'connectors' | 'mobileCompanion', boolean>;
  tasksContext: TasksServerContext;
  actionCards: ActionCardOffer;
  /**
   * Affects mobile_log alone, the channel that can sweep. The reading channel, mobile_log_read,
   * does not depend on it.
   */
  includeMobileLog: boolean;
}

export function buildSessionRuntimeProductToolPlan(input: ToolPlanInput): ProductToolPlan {
  const { session, traceId, availableServices: has, featureGates: gates, tasksContext } = input;
  const { id: workspaceId, rootPath: workspaceRootPath } = session.workspace;
  const ids = { workspaceId, sessionId: session.id };
  // This is false for the other context kinds, and spreading false adds nothing, so their binding
  // has no taskId key at all.
  const task = tasksContext.kind === 'taskAttached' && { taskId: tasksContext.taskId };

  // Each element is either a contract or the false that its conditions came to. For example, with
  // the backend and mobileCompanion on but includeMobileLog off, the mobile_log element is false
  // and mobile_log_read stays.
  const candidates: (ProductToolContract | false)[] = [
    { key: 'preferences', owner: 'backend-control-plane', binding: { kind: 'user-preferences' } },
    { key: 'session', owner: 'local-sdk-bridge', binding: { kind: 'session', ...ids, workspaceRootPath } },
    has.automations && {
      key: 'automations',
      owner: 'local-sdk-bridge',
      binding: { kind: 'workspace', workspaceId },
    },
    has.backend &&
      gates.connectors && {
        key: 'connectors',
        owner: 'backend-control-plane',
        binding: { kind: 'connector-code-execution', ...ids },
      },
    has.tasks &&
      gates.tasks && {
        key: 'tasks',
        owner: 'backend-control-plane',
        binding: { kind: 'tasks', contextKind: tasksContext.kind, ...ids, ...task },
      },
    has.backend &&
      gates.mobileCompanion &&
      input.includeMobileLog && {
        key: 'mobile_log',
        owner: 'backend-control-plane',
        binding: { kind: 'heartbeat', workspaceId },
      },
    has.backend &&
      gates.mobileCompanion && {
        key: 'mobile_log_read',
        owner: 'backend-control-plane',
        binding: { kind: 'workspace', workspaceId },
      },
    has.files && { key: 'files', owner: 'desktop-host', binding: { kind: 'desktop-filesystem' } },
    has.actionCards && {
      key: 'action_cards',
      owner: 'shared-client-projection',
      binding: { kind: 'action-cards', ...ids, traceId, offer: input.actionCards },
    },
  ];
  // Comparing with false lets TypeScript infer that only contracts are left, which the return type
  // requires.
  return { contracts: candidates.filter((contract) => contract !== false) };
}
