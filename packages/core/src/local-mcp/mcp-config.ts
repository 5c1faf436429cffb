/*
 * Checks the parsed JSON of an "mcp.json" file and gives back typed server entries, or a message
 * in place of an exception. parseMcpConfigFile checks the outer shape, then hands each entry to
 * parseMcpServerConfig by itself, so one unreadable entry lands in `invalidServers` while its
 * neighbours stay usable. An entry passes through withType before the union picks a schema by
 * `type`. The last two functions read and set one flag in an entry's `ostral` settings, a key that
 * reaches them because the schemas are loose.
 */
import { z } from 'zod';
import { isRecord } from '../json/is-record';

const textMap = z.record(z.string(), z.string());
const commonFields = {
  authType: z.enum(['oauth', 'bearer', 'none']).optional(),
  alwaysLoad: z.boolean().optional(),
};

// Loose objects: other programs read this file too, so keys that are unknown here are written back as found.
const stdioSchema = z.looseObject({
  type: z.literal('stdio'),
  command: z.string().min(1),
  args: z.array(z.string()).optional(),
  env: textMap.optional(),
  ...commonFields,
});

const remoteSchema = z.looseObject({
  type: z.enum(['http', 'sse']),
  url: z.url({ protocol: /^https?$/, error: 'URL must be HTTP(S)' }),
  headers: textMap.optional(),
  ...commonFields,
});

/** Other clients accept an entry without a type. */
function withType(entry: unknown): unknown {
  // A type that is present is kept even when it is wrong, so the union refuses the entry rather
  // than guessing.
  if (!isRecord(entry) || entry.type !== undefined) return entry;
  // The command is looked at first: an entry with both a command and a url becomes "stdio".
  if (typeof entry.command === 'string') return { ...entry, type: 'stdio' };
  return typeof entry.url === 'string' ? { ...entry, type: 'http' } : entry;
}

const serverSchema = z.preprocess(withType, z.discriminatedUnion('type', [stdioSchema, remoteSchema]));

/**
 * Entries stay unknown at this stage, since a strict entry schema here would make a single bad
 * server fail the whole file.
 */
const fileSchema = z.looseObject({ mcpServers: z.record(z.string(), z.unknown()).optional() });

export type StdioMcpServerConfig = z.infer<typeof stdioSchema>;
export type RemoteMcpServerConfig = z.infer<typeof remoteSchema>;
export type McpServerConfig = StdioMcpServerConfig | RemoteMcpServerConfig;
export type McpAuthType = NonNullable<McpServerConfig['authType']>;

/** One "mcp.json". */
export interface McpConfigFile {
  /** The whole validated file, which is what a writer writes. */
  raw: z.infer<typeof fileSchema>;
  mcpServers: Record<string, McpServerConfig>;
  /** What is wrong with the entries that cannot be read. They stay in `raw`. */
  invalidServers: Record<string, string>;
}

type Parsed<Config> = { ok: true; config: Config } | { ok: false; error: string };

/**
 * An empty command is reported as "command: …", while a problem with the value as a whole has an
 * empty path and shows its message alone.
 */
function firstIssue({ issues: [issue] }: z.ZodError): string {
  if (!issue) return 'Invalid MCP config';
  return issue.path.length > 0 ? `${issue.path.join('.')}: ${issue.message}` : issue.message;
}

export function parseMcpConfigFile(raw: unknown): Parsed<McpConfigFile> {
  const parsed = fileSchema.safeParse(raw);
  if (!parsed.success) return { ok: false, error: firstIssue(parsed.error) };
  const file: McpConfigFile = { raw: parsed.data, mcpServers: {}, invalidServers: {} };
  // A file without `mcpServers` is valid and has no servers.
  for (const [key, entry] of Object.entries(parsed.data.mcpServers ?? {})) {
    const server = parseMcpServerConfig(entry);
    if (server.ok) file.mcpServers[key] = server.config;
    else file.invalidServers[key] = server.error;
  }
  return { ok: true, config: file };
}

export function parseMcpServerConfig(raw: unknown): Parsed<McpServerConfig> {
  const parsed = serverSchema.safeParse(raw);
  return parsed.success ? { ok: true, config: parsed.data } : { ok: false, error: firstIssue(parsed.error) };
}

/** A key such as "constructor" must not find what every object inherits. */
export function findMcpServer({ mcpServers }: McpConfigFile, key: string): McpServerConfig | undefined {
  return Object.hasOwn(mcpServers, key) ? mcpServers[key] : undefined;
}

export function localMcpEditToolsDisabled({ ostral }: McpServerConfig): boolean {
  // Anything but a literal true, such as the string "true", leaves the edit tools on.
  return isRecord(ostral) && ostral.disableEditTools === true;
}

export function withLocalMcpEditToolsDisabled(config: McpServerConfig, disabled: boolean): McpServerConfig {
  // The settings are copied because the caller's config must not change. A value that is no record
  // is dropped.
  const settings = isRecord(config.ostral) ? { ...config.ostral } : {};
  if (disabled) settings.disableEditTools = true;
  else delete settings.disableEditTools;
  const next: McpServerConfig = { ...config, ostral: settings };
  // Switching the flag on and off again leaves no empty `ostral` object to be written to the file,
  // but other settings in it survive.
  if (Object.keys(settings).length === 0) delete next.ostral;
  return next;
}
