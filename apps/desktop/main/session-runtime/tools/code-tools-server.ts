/*
 * Offers the agent three tools that all end in one request to the backend's sandbox. Search and
 * contract discovery turn their arguments into a generated script, while code execution passes on
 * the agent's own. One shared handler posts the script and turns every outcome, including a thrown
 * error, into a tool result. The workspace and session are fixed when the server is created, so
 * the agent's arguments cannot choose them.
 */
import { createSdkMcpServer, tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { errorResult, type ToolResult, textResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import { slowJsonRequest } from '../../backend/api-client';
import type { ToolServer } from '../ports';
import { unsupportedFeatureNote } from '../unsupported-feature-note';
import { buildDiscoverContractScript, buildSearchScript } from './code-tools-scripts';

const DEFAULT_CODE_TOOLS_PROTOCOL = 'executor';
const DEFAULT_SEARCH_LIMIT = 5;
/**
 * The schema of the search tool admits 1 to 12. A call that leaves the limit out gets 5, filled in
 * by the handler.
 */
const MAX_SEARCH_LIMIT = 12;

/**
 * The agent reads these descriptions, and together they teach an order: search for a path, look at
 * its types or discover its contract, then run code. They mention the tools by name, so a renamed
 * tool needs its mentions changed as well.
 */
const CONNECTOR_SEARCH_DESCRIPTION = `Search the catalog of connected-app tools. This finds tools; it does not search the user's data.

Returns a compact ranked list of matches (path, name, description, source id, score), without per-tool schemas. Use it before code_execution for a large connector read, or whenever a connector's path or result shape is not yet clear.

Once you have chosen a path, read its input and output type declarations inside code_execution with \`await tools.describe.tool({ path })\`. If that shows only a generic "provider_schema" contract, use discover_contract.`;

const CONNECTOR_DISCOVER_CONTRACT_DESCRIPTION = `Call one connected-app tool in discovery mode, to learn and cache the structure of its output before you write extraction code.

Use it when \`tools.describe.tool\` shows only a generic "provider_schema" contract, or when the provider's schema disagrees with a live result. Pass the exact path returned by search and representative read arguments.

Returns structural fields, candidate collections, scalar paths and the output type declaration, without sample values. Counts of the sampled collections are not part of the contract. After it succeeds, call code_execution with the same tool path and the arguments that the task needs.`;

const CONNECTOR_CODE_EXECUTION_DESCRIPTION = `Run a short script against the user's connected apps in a sandbox. Only the script's return value comes back, so large results never enter the conversation.

Write the body of an async JavaScript function:
- Find tool paths with search; never guess one. \`await tools.describe.tool({ path })\` gives a tool's input and output types.
- Call a tool with \`const result = await tools[path](args)\`. Check \`result.ok\`: the payload is \`result.data\`, a failure is \`result.error\`.
- Page, filter, join and count inside the script, then \`return\` a small final result with only the fields that the task needs.`;

interface CodeToolsContext {
  /**
   * Becomes part of the request path, whereas the session id travels in the body.
   */
  workspaceId: string;
  sessionId: string;
  backendFetch: BackendFetch;
}

/**
 * The part of the request body that differs between the tools. Its fields are spread in before the
 * session id and protocol, so those two could not be overridden from here.
 */
interface Execution {
  code: string;
  contractMode?: 'discovery';
  /** Admits a script that fetches none of the user's data. */
  allowDiscoveryOnly?: true;
}

/**
 * The data object is loose because only its kind is declared: a strict or plain object would
 * reject or drop the result, error and message that are read later. A success may carry no kind at
 * all, as in { result: ["gmail.list"] }.
 */
const answerSchema = z.discriminatedUnion('ok', [
  z.object({ ok: z.literal(true), data: z.looseObject({ kind: z.string().optional() }) }),
  z.object({ ok: z.literal(false), error: z.object({ code: z.string(), message: z.string() }) }),
]);

async function runOstralCodeToolsHandler(
  { workspaceId, sessionId, backendFetch }: CodeToolsContext,
  execution: Execution,
): Promise<ToolResult> {
  try {
    const request = slowJsonRequest('POST', {
      ...execution,
      sessionId,
      protocol: DEFAULT_CODE_TOOLS_PROTOCOL,
    });
    const response = await backendFetch(
      `/api/v1/workspaces/${workspaceId}/ostral-code-tools/execute`,
      request,
    );
    // Checked before the body is parsed, since an HTTP failure need not have the shape of the
    // schema. The note brings its own separator, giving for example "HTTP 501: Running connector
    // code needs the hosted service".
    if (!response.ok)
      return errorResult(
        `code_execution failed: HTTP ${response.status}${await unsupportedFeatureNote(response)}`,
      );

    const answer = answerSchema.parse(await response.json());
    // Here the backend answered but declined the request. A script that ran and failed arrives
    // with ok true and is told apart by its kind below.
    if (!answer.ok)
      return errorResult(`code_execution failed: ${answer.error.code}: ${answer.error.message}`);
    const { kind, error, message, result } = answer.data;
    // With kind "failure", error "TypeError" and message "boom", the agent reads
    // "code_execution_failed: TypeError: boom". A success is wrapped in an object, so a script
    // that returns null still gives {"result":null}, and one without a result gives {}.
    return kind === 'failure'
      ? errorResult(`code_execution_failed: ${error}: ${message}`)
      : // As the app gave it: what some write as midnight in UTC is a day, which begins the evening before in New York.
        textResult(JSON.stringify({ result }));
  } catch (error) {
    // Also reached when the fetch rejects, the body is not JSON or the answer does not fit the
    // schema. The agent gets an error it can read and react to, and the tool call itself does not
    // throw.
    return errorResult(`code_execution error: ${toErrorMessage(error)}`);
  }
}

/** The agent's door to the backend's sandbox, which in code mode replaces one MCP server for each connected app. */
export function createOstralCodeToolsMcpServer(context: CodeToolsContext): ToolServer {
  const run = (execution: Execution) => runOstralCodeToolsHandler(context, execution);
  // The name equals the contract key under which the server is registered for a send, and the
  // agent calls its tools as, for example, mcp__connectors__search. Only the two discovery tools
  // set allowDiscoveryOnly, because their scripts return no user data. Code execution leaves it
  // out, in line with its demand for at least one real connector call.
  return createSdkMcpServer({
    name: 'connectors',
    alwaysLoad: true,
    tools: [
      tool(
        'search',
        CONNECTOR_SEARCH_DESCRIPTION,
        {
          query: z.string().min(1).describe('Short intent and key nouns for the connector tool to find.'),
          limit: z
            .int()
            .min(1)
            .max(MAX_SEARCH_LIMIT)
            .optional()
            .describe('Maximum metadata matches to return.'),
        },
        ({ query, limit = DEFAULT_SEARCH_LIMIT }) =>
          run({ code: buildSearchScript(query, limit), allowDiscoveryOnly: true }),
      ),
      tool(
        'discover_contract',
        CONNECTOR_DISCOVER_CONTRACT_DESCRIPTION,
        {
          path: z.string().min(1).describe('Exact connector tool path returned by search.'),
          args: z
            .looseObject({})
            .optional()
            .describe('Representative read args for discovering the result shape.'),
        },
        ({ path, args = {} }) =>
          run({
            code: buildDiscoverContractScript(path, args),
            contractMode: 'discovery',
            allowDiscoveryOnly: true,
          }),
      ),
      tool(
        'code_execution',
        CONNECTOR_CODE_EXECUTION_DESCRIPTION,
        {
          code: z
            .string()
            .min(1)
            .describe(
              'Code to run in the sandbox. It must call at least one connector tool that is not a discovery tool, and return a small final result rather than search or describe metadata.',
            ),
        },
        ({ code }) => run({ code }),
      ),
    ],
  });
}
