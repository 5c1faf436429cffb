/*
 * Recognises calls of one tool, under its plain name or on any MCP server, and reads the slug from
 * their input. Another tool, an unusable input or a blank slug gives null.
 */
import { isRecord } from '../json/is-record';
import { trimmedText } from '../text/trimmed-text';
import { matchesToolName } from './qualified-tool-name';

export const CONNECT_SOURCE_TOOL_NAME = 'connect_source';

export function matchesConnectSourceToolName(toolName: string | undefined): boolean {
  return matchesToolName(toolName, CONNECT_SOURCE_TOOL_NAME);
}

export function parseConnectSourceInput(
  toolName: string | undefined,
  input: unknown,
): { slug: string } | null {
  if (!matchesConnectSourceToolName(toolName) || !isRecord(input)) return null;
  const slug = trimmedText(input.slug);
  return slug ? { slug } : null;
}
