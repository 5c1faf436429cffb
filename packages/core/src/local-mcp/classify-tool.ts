/*
 * Sorts a listed tool into read, edit or unknown, and names the signal that decided. Signals are
 * tried in a fixed order and the first hit wins: annotations, the leading word of the name, the
 * schema's property names, then verbs anywhere in the name or description. Only the first two can
 * yield "edit"; the later ones can at most cast doubt or suggest "read".
 */
import { isRecord } from '../json/is-record';

/**
 * Splits at line breaks too, as the lists span lines. A list must not begin or end with
 * whitespace: the empty word this adds would match a name without a leading word.
 */
const words = (list: string) => list.split(/\s+/);

const EDIT_VERBS =
  words(`add append approve archive assign cancel click close commit copy create delete deploy
  disable edit enable execute fill install invite mark merge move navigate patch post press publish put reject
  remove rename replace resolve run schedule send set share submit trigger type update upload write`);
const READ_VERBS =
  words(`check count describe fetch find get health inspect list lookup query read search show
  status validate`);
const EDIT_SCHEMA_KEYS = words('body command content diff message patch payload sql text value');

export interface ListedMcpTool {
  name: string;
  description?: string;
  inputSchema?: unknown;
  annotations?: { destructiveHint?: boolean; readOnlyHint?: boolean };
}

interface ToolClassification {
  classification: 'read' | 'edit' | 'unknown';
  evidence: string;
}

function leadingWord(name: string): string {
  // Camel case is split first, so "mcp_createIssue" gives "mcp", "create" and "Issue". The generic
  // prefix is then skipped and "create" is the verb.
  const [first = '', second = ''] = name.replace(/([a-z0-9])([A-Z])/g, '$1 $2').match(/[A-Za-z0-9]+/g) ?? [];
  return (/^(tool|mcp)$/i.test(first) ? second : first).toLowerCase();
}

function findEditProperty(schema: unknown): string | undefined {
  if (!isRecord(schema) || !isRecord(schema.properties)) return undefined;
  return Object.keys(schema.properties).find((name) => EDIT_SCHEMA_KEYS.includes(name.toLowerCase()));
}

/** With a server's edit tools off only "read" is offered, so every doubt ends in "unknown". */
export function classifyLocalMcpTool({
  name,
  description,
  inputSchema,
  annotations,
}: ListedMcpTool): ToolClassification {
  // Tested before the read-only hint, so a tool that carries both counts as an edit.
  if (annotations?.destructiveHint === true)
    return { classification: 'edit', evidence: 'MCP annotation marks the tool destructive.' };
  if (annotations?.readOnlyHint === true)
    return { classification: 'read', evidence: 'MCP annotation marks the tool read-only.' };

  const verb = leadingWord(name);
  const startsWith = `Tool name starts with "${verb}".`;
  if (EDIT_VERBS.includes(verb)) return { classification: 'edit', evidence: startsWith };
  if (READ_VERBS.includes(verb)) return { classification: 'read', evidence: startsWith };

  // Must precede the search for verbs: "issue-lookup" with a "body" property stays "unknown",
  // though "lookup" alone would make it "read".
  const property = findEditProperty(inputSchema);
  if (property) return { classification: 'unknown', evidence: `Input schema includes "${property}".` };

  const mentioned = new Set(`${name} ${description ?? ''}`.toLowerCase().split(/\W+/));
  // Edit verbs are sought first, so "Read or update a page" ends in "unknown" rather than "read".
  const editVerb = EDIT_VERBS.find((candidate) => mentioned.has(candidate));
  if (editVerb) return { classification: 'unknown', evidence: `Description or name mentions "${editVerb}".` };
  const readVerb = READ_VERBS.find((candidate) => mentioned.has(candidate));
  if (readVerb) return { classification: 'read', evidence: `Description or name mentions "${readVerb}".` };
  return { classification: 'unknown', evidence: 'No reliable read or edit signal found.' };
}
