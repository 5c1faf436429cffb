/*
 * Defines the result that the hosted and the stdio validators share, and the two steps they have
 * in common: wording a failure and judging a tool list. Schema problems are flattened to one entry
 * per bad property, each with its tool's name.
 */
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { ANTHROPIC_PROPERTY_NAME_PATTERN, findInvalidProperties } from './invalid-properties';

export interface McpValidationResult {
  success: boolean;
  error?: string;
  errorType?: 'failed' | 'needs-auth' | 'pending' | 'invalid-schema' | 'unknown';
  serverInfo?: { name: string; version: string };
  tools?: string[];
  invalidProperties?: { toolName: string; propertyPath: string; propertyKey: string }[];
  typedError?: TypedError;
}

export function getValidationErrorMessage(
  { error, errorType }: Pick<McpValidationResult, 'error' | 'errorType'>,
  context: { transport?: string } = {},
): string {
  // The reported text wins; the sentences below are fallbacks for a failure that came without one.
  if (error) return error;
  switch (errorType) {
    case 'failed':
      // Without a context, a failure is worded as for a remote server.
      return context.transport === 'stdio'
        ? 'Server process not running or failed to start.'
        : 'Server unreachable - check the URL and your network.';
    case 'needs-auth':
      return 'Authentication expired or was revoked.';
    case 'pending':
      return 'Connection is still pending - try again.';
    case 'invalid-schema':
      return 'Server has tools with invalid property names.';
    default:
      return 'Connection failed - check source configuration.';
  }
}

export function validateToolSchemas(listed: Tool[]): McpValidationResult {
  const tools = listed.map(({ name }) => name);
  const invalidProperties = listed.flatMap(({ name, inputSchema }) =>
    findInvalidProperties(inputSchema).map(({ path, key }) => ({
      toolName: name,
      propertyPath: path,
      propertyKey: key,
    })),
  );
  // The tool names are returned on both outcomes.
  if (invalidProperties.length === 0) return { success: true, tools };
  // One tool can contribute several entries, so names are made unique: two bad properties in one
  // tool read as 2 names in 1 tool.
  const names = [...new Set(invalidProperties.map(({ toolName }) => toolName))];
  const error = `Server has ${invalidProperties.length} invalid property name(s) in ${names.length} tool(s): ${names.join(', ')}. Property names must match ${ANTHROPIC_PROPERTY_NAME_PATTERN.source}`;
  return { success: false, errorType: 'invalid-schema', error, invalidProperties, tools };
}
