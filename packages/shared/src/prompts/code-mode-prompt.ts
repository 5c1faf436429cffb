/**
 * Supplies the prompt text that teaches an agent to reach connectors and research tools from code
 * execution. The core prompt puts the fixed connector text first and the generated tool section
 * after it, and uses both only when code mode is enabled. Tool summaries pass through a filter and
 * become one list line each, so the section follows what the caller hands in. Nothing here keeps
 * state.
 */
export interface ResearchToolSummary {
  /**
   * Printed as it is and used by the agent as the path in `tools[path](args)`, so it must be the
   * exact name that the sandbox knows.
   */
  name: string;
  description: string;
  /** Only the names of the input fields are read. */
  schema: object;
  /**
   * Leaving it out counts as false: the tool is then not listed.
   */
  codeMode?: boolean;
}

/**
 * This is a template literal, so backticks in the text need a backslash. It is inserted as a
 * replacement value after the gates are resolved and is not scanned again, so a "{{...}}" marker
 * written here would reach the agent literally.
 */
export const CODE_MODE_PROMPT = `## Programmatic connector pipelines

This session has no per-app connector tools. Reach all connector data, however small the read, through the \`mcp__connectors__*\` tools; looking for per-app tools in tool search or MCP resource lists is pointless. Start with \`mcp__connectors__search\`, which gives a short ranked list of paths with names and descriptions but no schemas. Inside code execution, \`tools.describe.tool({ path })\` then gives the input and output types and the contract source of the path you chose. When only the generic provider contract exists, call \`mcp__connectors__discover_contract\` for that path with realistic read arguments before you write code that extracts fields. A contract describes the structure of fields and containers, never how many items a list holds. Run code written against those structures with \`mcp__connectors__code_execution\`: call the path exactly as it was returned, filter and aggregate inside the sandbox, and hand back a small result, even for a tiny read. Never use code execution to dump raw data, to pick a tool or to send anything; outbound messages always go through an action card, so that the user approves them. Return only what the user asked for, with no helper, ranking, schema or debug keys such as \`score\`, \`headers\`, \`sampleRows\`, \`rawRow\`, \`row_sample\` or \`debug_headers\`. When fields cannot be mapped, return a brief error meant for the user, such as "Could not map the requested fields", without headers, keys or sample rows.

Inside the sandbox, call a visible path as \`tools[path](args)\`, for example \`await tools["gmail.GMAIL_FETCH_EMAILS"]({ query: "is:unread" })\`; it answers \`{ ok, data/error }\`. Do not use \`tools.search\` there, and never use an outer MCP-qualified name or a path you made up. All accounts of one toolkit share a single path. A call goes to the primary account unless its arguments carry an \`account\` field, whose value comes from the account list of the describe result or from the \`<accounts>\` context block; never put an address into a vendor argument instead. Finish the job in one execution that makes at least one real, non-discovery tool call. When live data contradicts the contract, inspect it in the sandbox with \`tools.inspect.shape({ value })\` or by checking its keys, and never return the samples. Filter and rank a collection against the user's criteria instead of taking its first item. In a table, match the user's own words against the headers, and let separate filters look at separate columns. The sandbox is QuickJS: it has no \`Buffer\`, \`require\` or \`fetch\`, and it has \`atob\`, \`btoa\`, \`TextDecoder\` and \`TextEncoder\`. Results arrive already shaped and decoded by the server: a mail body, for example, is a plain \`body\` text, in list results too.

Anything destructive or outbound that needs review takes the action-card route. Code mode prepares the data; it never goes around the approval step.`;

/**
 * The text calls "the list below" authoritative, so it makes sense only with the tool lines after
 * it.
 */
const FIBER_GUIDANCE = `Invoke Fiber tools inside \`code_execution\` just like connectors, as \`tools[path](args)\` with the tool's name as the path: a one-way flight search is \`await tools["flight_search"](args)\` with the origin, the destination and the departure date only. They cover structured research on people, companies, jobs, investors, real estate and social networks, plus live flight search, but only the list below is authoritative. With code mode on there is no direct \`mcp__session__*\` tool for them (a direct call fails with "No such tool available"), and they are not part of the connector catalog, so tool search, guessed prefixed names and \`mcp__connectors__search\` are all wrong for them. After an error, correct the arguments and call again inside \`code_execution\`; never switch to the browser. Page in a sandbox loop over \`nextCursor\`, \`cursor\` or \`nextPageToken\`, do the filtering, joining and ranking in code, and return a small final result.`;

/**
 * A tool "find_jobs" with the fields title and city and the description "Finds jobs.\nSlow."
 * becomes "- `find_jobs({ title, city })` — Finds jobs."
 */
function describeTool({ name, description, schema }: ResearchToolSummary): string {
  // Trimming before the split keeps a leading blank line from becoming the summary; the later trim
  // also drops the carriage return of a Windows line ending.
  const [summary = ''] = description.trim().split('\n');
  // Only top-level keys are printed, so the schema has to map field names directly. A whole JSON
  // Schema object would show up as "type, properties".
  return `- \`${name}({ ${Object.keys(schema).join(', ')} })\` — ${summary.trim()}`;
}

/** Empty when no research tool runs in code mode. */
export function fiberCodeModeSection(tools: readonly ResearchToolSummary[]): string {
  const lines = tools.filter(({ codeMode }) => codeMode).map(describeTool);
  // A heading without tools would promise the agent something it cannot call. The core prompt
  // trims the blank lines that an empty section leaves behind.
  if (lines.length === 0) return '';
  return [
    '## Fiber tools in code execution',
    '',
    FIBER_GUIDANCE,
    '',
    'Available Fiber tools (call by name inside code execution):',
    ...lines,
  ].join('\n');
}
