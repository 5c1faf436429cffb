/*
 * Gathers the state in which the engine process must be for one turn, from the chat's
 * configuration, the choices made for that turn, and the tool gates and skills as they are at that
 * moment. It computes little itself: each part comes from a helper, and the result is one plain
 * object.
 */
import { resolveSdkAutoCompactWindowForModel } from '@ostral/core/models/context-windows';
import type { EffortLevel } from '@ostral/core/models/effort';
import { readSessionToolGates } from '../../session-tools/tool-gates';
import type { BackendConfig } from '../backend-config';
import type { SessionTools } from '../chat-options';
import type { LiveSettings } from '../engine/engine-process';
import { buildTurnMcpServers, type McpServerMap } from './mcp-servers';
import { isMiniAgent } from './mini-agent';
import { resolveClaudeSdkModelForRuntime } from './sdk-model';
import { uniqueLocalPlugins } from './spawn-options';
import { stampSkills } from './startup-files';
import { buildThinkingConfig } from './thinking-config';

interface TurnChoices {
  effort: EffortLevel | undefined;
  tools: SessionTools;
  sourceMcpServers: McpServerMap;
}

export function autoCompactWindowOf({
  model,
  contextWindowBeforeCompaction,
}: BackendConfig): number | undefined {
  // Takes the configured model id, not the name resolved for the SDK, which may end in `[1m]`.
  return resolveSdkAutoCompactWindowForModel({ modelId: model, contextWindowBeforeCompaction });
}

/** What the engine process must be set to for the next turn. */
export function buildLiveSettings(
  config: BackendConfig,
  { effort, tools, sourceMcpServers }: TurnChoices,
): LiveSettings {
  // `mcpServers` is undefined where MCP is off. Thinking, too, is chosen by the configured model
  // id, and a mini agent asks for as little of it as possible.
  return {
    model: resolveClaudeSdkModelForRuntime(config),
    ...buildThinkingConfig({ model: config.model, effort, minimizeThinking: isMiniAgent(config) }),
    autoCompactWindow: autoCompactWindowOf(config),
    mcpServers: buildTurnMcpServers(config, tools.sessionMcpServers, sourceMcpServers),
    sessionToolsFingerprint: tools.sessionToolsFingerprint,
    toolGates: readSessionToolGates(),
    skills: stampSkills(uniqueLocalPlugins(config)),
  };
}
