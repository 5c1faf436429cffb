/*
 * Works out for one turn which product tool channels it gets and how its session tools are
 * filtered. The services are reduced to flags for their presence, the gates are looked up, and the
 * tasks context is resolved. All of that goes to buildSessionRuntimeProductToolPlan, which picks
 * the channels, while the filters are computed beside it. No server is created here: the caller
 * passes the result on together with the services.
 */
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
import { getLocalMcpServerFeatureGateEnabled } from '@ostral/shared/config/feature-gates';
import {
  listCodeModeHiddenToolNames,
  type SessionToolFilters,
} from '@ostral/shared/session-tools/session-scoped-tools';
import { canDraftActionCards, listSendableKinds, type RuntimeTurnKind } from '../launch/runtime-policy';
import { mayUseSource } from '../mcp/filter-servers';
import type { ActionCardPort, SessionRuntimePorts } from '../ports';
import {
  buildSessionRuntimeProductToolPlan,
  type ProductToolPlan,
  type ToolPlanSession,
} from './product-tool-plan';
import { resolveTasksServerContext } from './tasks-context';

/** A tool channel is available when its service is present. */
export interface RuntimeToolServices
  extends Pick<SessionRuntimePorts, 'automationService' | 'tasksService' | 'filesService'> {
  actionCardService?: Pick<ActionCardPort, 'createMcpServer'>;
  backendFetch?: BackendFetch;
}

export interface SessionRuntimeSendPolicy {
  productToolPlan: ProductToolPlan;
  sessionToolFilters: SessionToolFilters;
}

interface SendPolicyInput {
  session: ToolPlanSession;
  /**
   * Ends up only in the binding of the action_cards channel.
   */
  traceId: string;
  turn: RuntimeTurnKind;
  services: RuntimeToolServices;
  /** Those with a server. */
  connectedApps: readonly string[];
  /** The connected ones that are reached on this machine. */
  localApps: readonly string[];
  /**
   * When omitted it counts as false, which leaves out the connectors channel and hides no tool
   * names.
   */
  codeModeEnabled?: boolean;
}

/** Which tools one turn gets. Gates are read afresh, so a changed setting takes effect at the next turn. */
export function composeSessionRuntimeSendPolicy({
  session,
  traceId,
  turn,
  services,
  connectedApps,
  localApps,
  codeModeEnabled = false,
}: SendPolicyInput): SessionRuntimeSendPolicy {
  const { isHeartbeatSweep } = turn;
  const { todoTaskId } = session;
  // Connected and local apps both count for the cards, whereas the files channel looks at the
  // connected ones alone. With no connected app and 'imessage' as a local one, the cards are
  // available and files is not.
  const cardKinds = listSendableKinds([...connectedApps, ...localApps]);
  // The turn kind acts in three places: a heartbeat sweep admits the mobile_log channel, it goes
  // into the choice of the tasks context, and the turn decides whether cards can be drafted or
  // only listed. In the filters, a local app stays only if mayUseSource accepts it for this
  // session.
  return {
    productToolPlan: buildSessionRuntimeProductToolPlan({
      session,
      traceId,
      availableServices: {
        automations: Boolean(services.automationService),
        tasks: Boolean(services.tasksService),
        backend: Boolean(services.backendFetch),
        // Only an app with a server takes a file by its address.
        files: Boolean(services.filesService) && connectedApps.length > 0,
        actionCards: Boolean(services.actionCardService) && cardKinds.length > 0,
      },
      featureGates: {
        tasks: getLocalMcpServerFeatureGateEnabled('tasks'),
        connectors: codeModeEnabled,
        mobileCompanion: isOfferedByBackend('mobileCompanion'),
      },
      tasksContext: resolveTasksServerContext({
        isHeartbeatSweep,
        todoTaskId,
        workspaceId: session.workspace.id,
        sessionId: session.id,
      }),
      actionCards: { mode: canDraftActionCards(turn) ? 'full' : 'list-only', kinds: cardKinds },
      includeMobileLog: isHeartbeatSweep,
    }),
    sessionToolFilters: {
      hiddenToolNames: codeModeEnabled ? listCodeModeHiddenToolNames() : [],
      localApps: localApps.filter((app) => mayUseSource(session, app)),
    },
  };
}
