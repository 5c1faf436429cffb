import { WorkspaceId } from '@ostral/ids/kinds';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { createPreferencesServer } from '@ostral/shared/agent/preferences-tool';
import { createSessionScopedTools } from '@ostral/shared/session-tools/session-scoped-tools';
import { readSessionToolGates } from '@ostral/shared/session-tools/tool-gates';
import type { ToolServer } from '../ports';
import type { RuntimeTools } from '../session-runtime-agent';
import { createOstralCodeToolsMcpServer } from './code-tools-server';
import { knownRecordsOf } from './known-records-of';
import { createMobileLogMcpServer, createMobileLogReadMcpServer } from './mobile-log-servers';
import type { ProductToolContract, ToolPlanSession } from './product-tool-plan';
import type { RuntimeToolServices, SessionRuntimeSendPolicy } from './send-policy';
import { taskContextFromContract } from './tasks-context';

export interface MaterializationInput
  extends Pick<SessionRuntimeSendPolicy, 'productToolPlan' | 'sessionToolFilters'> {
  session: ToolPlanSession;
  services: RuntimeToolServices;
}

/** The engine may go on using an earlier send's server, which must still report the trace of the running turn. */
const latestTraceIds = new WeakMap<ToolPlanSession, string>();

function materializeLocalClaudeSdkToolServer(
  { key, binding }: ProductToolContract,
  { session, services, sessionToolFilters }: MaterializationInput,
): ToolServer {
  const need = <Service>(service: Service | undefined): Service => {
    if (!service) throw new Error(`Missing local SDK materializer service for session runtime tool ${key}`);
    return service;
  };

  switch (key) {
    case 'preferences':
      return createPreferencesServer();
    case 'session':
      return createSessionScopedTools(
        binding.sessionId,
        binding.workspaceRootPath,
        binding.workspaceId,
        sessionToolFilters,
      );
    case 'connectors':
      return createOstralCodeToolsMcpServer({ ...binding, backendFetch: need(services.backendFetch) });
    case 'automations':
      return need(services.automationService).createMcpServer(session, knownRecordsOf(session));
    case 'tasks':
      return need(services.tasksService).createMcpServer(
        taskContextFromContract(binding),
        knownRecordsOf(session),
      );
    case 'mobile_log':
      return createMobileLogMcpServer({ ...binding, backendFetch: need(services.backendFetch) });
    case 'mobile_log_read':
      return createMobileLogReadMcpServer({ ...binding, backendFetch: need(services.backendFetch) });
    case 'files':
      return need(services.filesService).createMcpServer();
    case 'action_cards':
      return need(services.actionCardService).createMcpServer({
        workspaceId: WorkspaceId.fromUuid(binding.workspaceId),
        sessionId: binding.sessionId,
        getTraceId: () => latestTraceIds.get(session) ?? binding.traceId,
        ...binding.offer,
      });
  }
}

/** Covers all that decides which tools the servers offer. The trace id differs at every turn, and decides none. */
function fingerprintTools({ productToolPlan, sessionToolFilters }: MaterializationInput): string {
  return JSON.stringify(
    [productToolPlan, sessionToolFilters, readSessionToolGates()],
    (name, value: unknown) => (name === 'traceId' ? undefined : value),
  );
}

/** Most sends go to a live engine that keeps the servers it has, and building their schemas would only delay it. */
function buildOnFirstUse(name: string, build: () => ToolServer): ToolServer {
  let server: ToolServer | undefined;
  return {
    type: 'sdk',
    name,
    get instance() {
      server ??= build();
      return server.instance;
    },
  };
}

/** Every send has servers of its own: one binds to the engine process it is first handed to, which may be gone by now. */
export function buildSessionRuntimeLocalClaudeSdkToolMaterialization(
  input: MaterializationInput,
): RuntimeTools {
  const { productToolPlan, session } = input;
  const sessionToolServers: McpServerMap = {};
  for (const contract of productToolPlan.contracts) {
    if (contract.key === 'action_cards') latestTraceIds.set(session, contract.binding.traceId);
    sessionToolServers[contract.key] = buildOnFirstUse(contract.key, () =>
      materializeLocalClaudeSdkToolServer(contract, input),
    );
  }
  return { productToolPlan, sessionToolServers, sessionToolsFingerprint: fingerprintTools(input) };
}
