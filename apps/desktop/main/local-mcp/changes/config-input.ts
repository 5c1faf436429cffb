import { isRecord } from '@ostral/core/json/is-record';
import type { LocalMcpPatchRequest } from '@ostral/core/local-mcp/change-review';
import { type McpServerConfig, parseMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { describeReadFailure } from '@ostral/shared/local-mcp/config/config-files';
import { type Failure, failure } from '@ostral/shared/local-mcp/failure';
import { LOCAL_MCP_STARTERS } from '@ostral/shared/local-mcp/starters/starter-catalog';
import { hostLabel } from '../discovery/host-label';
import type { LocalMcpWorkspace } from '../workspace';
import { materializeStarterConfig, type StarterRuntime } from './materialize-starter';

type ConfigInput = { ok: true; config: McpServerConfig; keyHint: string } | Failure<'invalid_config'>;

const refuse = (message: string) => failure('invalid_config', message);

function fromStarter(
  { operation, starterId, configText }: LocalMcpPatchRequest,
  workspace: LocalMcpWorkspace,
  runtime: StarterRuntime,
): ConfigInput {
  if (operation !== 'add') return refuse('Curated starter installs require a Ostral starter config.');
  if (!starterId) return refuse('Curated starter installs require a starter id.');
  if (configText?.trim())
    return refuse('Curated starter installs use the Ostral starter catalog, not config text.');
  const starter = LOCAL_MCP_STARTERS.find(({ id }) => id === starterId);
  if (!starter) return refuse('Unknown Custom MCP starter.');
  return {
    ok: true,
    config: materializeStarterConfig(starter.config, workspace, runtime),
    keyHint: starter.defaultKey,
  };
}

function fromText({ configText = '', candidateTrust }: LocalMcpPatchRequest): ConfigInput {
  if (!configText.trim()) return refuse('MCP server config is required');
  let value: unknown;
  try {
    value = JSON.parse(configText);
  } catch (error) {
    return refuse(describeReadFailure(error));
  }
  if (!isRecord(value)) return refuse('Config must be a JSON object');
  if (isRecord(value.mcpServers))
    return refuse('Settings accepts a single reviewed MCP server config, not mcpServers JSON.');
  const parsed = parseMcpServerConfig(value);
  if (!parsed.ok) return refuse(parsed.error);
  if (candidateTrust !== 'protocol_verified')
    return refuse('Hosted MCP installs require protocol verification.');
  const { config } = parsed;
  if (config.type === 'stdio')
    return refuse('Settings can only add command MCPs from the Ostral starter catalog.');
  return { ok: true, config, keyHint: hostLabel(new URL(config.url)) };
}

/** The entry that the settings ask to add. A local command can come only from the catalogue, never from a page. */
export function parsePatchConfigInput(
  request: LocalMcpPatchRequest,
  workspace: LocalMcpWorkspace,
  runtime: StarterRuntime,
): ConfigInput {
  return request.candidateTrust === 'curated' ? fromStarter(request, workspace, runtime) : fromText(request);
}
