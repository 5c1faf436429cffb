/*
 * Builds tools and in-process MCP servers through the SDK with their texts cleaned on the way in.
 * Names are checked first, since they also go into the labels of later errors; descriptions and
 * metadata are then repaired. Handlers are wrapped, so that their results are repaired at each
 * call, long after the definition was made.
 */
import type * as sdk from '@anthropic-ai/claude-agent-sdk';
import { checkIdentifier, sanitizeContent } from './boundary-rules';
import { loadSdk } from './load-sdk';
import { isPlainRecord, mapValues } from './plain-data';

type ServerOptions = Parameters<typeof sdk.createSdkMcpServer>[0];

/** A tool of any input shape, as a server lists it. */
export type SdkTool = NonNullable<ServerOptions['tools']>[number];

/**
 * An object with one of these members counts as a built schema, whose internals must not be walked
 * as if they were fields.
 */
const SCHEMA_MEMBERS = ['safeParse', 'parse', '_def', '_zod'];

function isDescribed(value: unknown): value is { description: string; describe(text: string): unknown } {
  if (typeof value !== 'object' || value === null) return false;
  return (
    'describe' in value &&
    typeof value.describe === 'function' &&
    'description' in value &&
    typeof value.description === 'string'
  );
}

/** Repairs the descriptions of the top-level fields; nested schemas go on as they were built. */
function repairSchema(schema: unknown, place: string): unknown {
  // A plain record of fields is handled field by field, and its keys are refused when malformed,
  // because they name the tool's arguments.
  if (isPlainRecord(schema) && !SCHEMA_MEMBERS.some((member) => member in schema)) {
    return mapValues(schema, (field, key, index) => {
      checkIdentifier(key, `${place}.{${index}}<key>`);
      return repairSchema(field, `${place}.{${index}}`);
    });
  }
  if (!isDescribed(schema)) return schema;
  const description = sanitizeContent(schema.description, `${place}.description`);
  return description === schema.description ? schema : schema.describe(description);
}

function sanitizeResults<Args extends unknown[], Result>(
  name: string,
  handler: (...args: Args) => Promise<Result>,
) {
  // A result with a malformed key makes the call reject, since keys are not repaired. An error
  // from the handler itself passes through unaltered.
  return async (...args: Args) => sanitizeContent(await handler(...args), `tool.${name}.result`);
}

export const tool: typeof sdk.tool = (name, description, inputSchema, handler, extras) => {
  checkIdentifier(name, 'tool.name');
  return loadSdk().tool(
    name,
    sanitizeContent(description, 'tool.description'),
    // A described copy has the type of its original.
    repairSchema(inputSchema, 'tool.inputSchema') as typeof inputSchema,
    sanitizeResults(name, handler),
    sanitizeContent(extras, 'tool.extras'),
  );
};

function sanitizeDefinition(definition: SdkTool): SdkTool {
  const { name, description, inputSchema, handler, _meta: meta } = definition;
  checkIdentifier(name, `tool.${name}.name`);
  return {
    ...definition,
    description: sanitizeContent(description, `tool.${name}.description`),
    inputSchema: repairSchema(inputSchema, `tool.${name}.inputSchema`),
    handler: sanitizeResults(name, handler),
    ...(meta && { _meta: sanitizeContent(meta, `tool.${name}._meta`) }),
  };
}

export function createSdkMcpServer({ tools, ...options }: ServerOptions): sdk.McpSdkServerConfigWithInstance {
  checkIdentifier(options.name, 'createSdkMcpServer.name');
  // Definitions need not come from `tool`, so they are checked and repaired here as well; text
  // that was already repaired stays the same on a second pass.
  const definitions = tools && { tools: tools.map(sanitizeDefinition) };
  return loadSdk().createSdkMcpServer({
    ...sanitizeContent(options, 'createSdkMcpServer.options'),
    ...definitions,
  });
}
