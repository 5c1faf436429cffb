/*
 * Reads one server entry from a config file and turns each failure on the way into a value with a
 * status, a message and a fingerprint. The steps narrow from the file to its mcpServers, to the
 * key and to the entry, and the first that fails decides the answer.
 */
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isRecord } from '@ostral/core/json/is-record';
import { type McpServerConfig, parseMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { describeReadFailure } from '@ostral/shared/local-mcp/config/config-files';
import {
  fingerprintLocalMcpRuntimeConfig,
  fingerprintMcpConfig,
  hashParts,
} from '@ostral/shared/local-mcp/config/fingerprint';

interface UnusableEntry {
  ok: false;
  status: 'parse_error' | 'config_error';
  message: string;
  /** Of whatever could be read. */
  configFingerprint: string;
  /** The key is in the file, though its entry is invalid. */
  present?: true;
}

type ServerEntryRead = { ok: true; config: McpServerConfig; configFingerprint: string } | UnusableEntry;

function unusable(status: UnusableEntry['status'], message: string, content?: unknown): UnusableEntry {
  // Where no content could be read, status and message are hashed instead, so a missing file and
  // an unreadable one get different fingerprints.
  const configFingerprint =
    content === undefined ? hashParts(status, message) : fingerprintMcpConfig(content);
  return { ok: false, status, message, configFingerprint };
}

/** Reads one entry by itself, so that the answer says what is wrong with that entry and not with its neighbours. */
export function readServerEntry(path: string, key: string): ServerEntryRead {
  let file: unknown;
  try {
    file = readJsonFileSync(path);
  } catch (error) {
    return getErrorCode(error) === 'ENOENT'
      ? unusable('config_error', 'MCP config file is missing')
      : unusable('parse_error', describeReadFailure(error));
  }
  if (!isRecord(file)) return unusable('parse_error', 'MCP config must be a JSON object', file);
  const { mcpServers } = file;
  if (!isRecord(mcpServers))
    return unusable('config_error', 'No mcpServers entries in this config file', file);
  // Only own keys count, so a server named "constructor" is not found by way of the object's
  // prototype.
  if (!Object.hasOwn(mcpServers, key))
    return unusable('config_error', `MCP server "${key}" was not found`, file);
  const parsed = parseMcpServerConfig(mcpServers[key]);
  // The fingerprint covers this entry alone, so edits to its neighbours do not change it. The
  // failures above that have content fingerprint the whole file.
  if (!parsed.ok) return { ...unusable('config_error', parsed.error, mcpServers[key]), present: true };
  return { ...parsed, configFingerprint: fingerprintLocalMcpRuntimeConfig(parsed.config) };
}
