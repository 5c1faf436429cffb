import { basename } from 'node:path';
import { createSdkMcpServer } from '@ostral/claude-agent-sdk/tools';
import { toolsOfEachAgent } from './each-agent';
import { SESSION_TOOL_FAMILIES } from './tool-families';
import { readSessionToolGates } from './tool-gates';

export function listCodeModeHiddenToolNames(): string[] {
  return SESSION_TOOL_FAMILIES.flatMap(({ codeModeToolNames = [] }) => codeModeToolNames);
}

export interface SessionToolFilters {
  hiddenToolNames?: readonly string[];
  /** The connected ones. */
  localApps?: readonly string[];
}

/** The app on this machine that a tool reaches, by the tool's full name. */
export function localAppOfTool(toolName: string): string | undefined {
  const apps = SESSION_TOOL_FAMILIES.flatMap(({ localApp = [] }) => localApp);
  return apps.find((app) => toolName.startsWith(`mcp__session__${app.replace('-', '_')}_`));
}

/** The "session" server for one send. The gates are read now, so a changed setting shows at the next send. */
export function createSessionScopedTools(
  sessionId: string,
  workspaceRootPath: string,
  workspaceId: string,
  { hiddenToolNames = [], localApps = [] }: SessionToolFilters = {},
) {
  const scope = { sessionId, workspaceRootPath, workspaceId: workspaceId || basename(workspaceRootPath) };
  const gates = readSessionToolGates();
  const hidden = new Set(hiddenToolNames);
  const tools = SESSION_TOOL_FAMILIES.filter(
    ({ gate, localApp }) => (!gate || gates[gate]) && (!localApp || localApps.includes(localApp)),
  )
    .flatMap((family) => toolsOfEachAgent(() => family.createTools(scope)))
    .filter(({ name }) => !hidden.has(name));
  return createSdkMcpServer({ name: 'session', version: '1.0.0', alwaysLoad: true, tools });
}
