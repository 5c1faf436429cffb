/*
 * Runs a script that the agent wrote over files of the session and checks that it left a result.
 * The paths are settled first: the output must lie under the session's data folder, and
 * `findInputFile` must place each input inside the permitted folders. The script then runs from a
 * temporary folder, as a child process with a time limit and a reduced environment. Its exit code,
 * its printed text and the output file's version before and after the run together decide the
 * answer.
 */
import { statSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { truncate } from '@ostral/core/text/truncate';
import { z } from 'zod';
import { pathStartsWith } from '../../paths/compare-paths';
import { type CommandOptions, type CommandResult, runCommand } from '../../process/command-runner';
import { findPython } from '../../process/find-python';
import { getSessionDataPath } from '../../sessions/session-paths';
import { callSignal } from '../call-signal';
import { environmentWithoutSecrets } from '../environment-without-secrets';
import { findInputFile } from '../find-input-file';
import type { SessionToolScope } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import { toolsLog } from '../tools-log';

/**
 * `DESCRIPTION` tells the agent the same 30 seconds in words, so the two have to change together.
 */
const TRANSFORM_DATA_TIMEOUT_MS = 30_000;
const MAX_ERROR_LENGTH = 2000;
/**
 * Part of `MAX_ERROR_LENGTH`, not an addition to it: the remaining 1500 characters come from the
 * end of the text.
 */
const MAX_ERROR_START = 500;
const MAX_STDOUT_LENGTH = 500;

const DESCRIPTION = `Transform data files using a script and write structured output for datatable/spreadsheet blocks, or extract HTML content for html-preview blocks.

Use it for large datasets (20 rows or more) and to extract or decode HTML:
1. Call it with a script that reads the inputs and writes the output. The input paths arrive as command-line arguments, with the output path last.
2. Show a datatable or spreadsheet block whose "src" is the JSON file under "data/", an html-preview block with an HTML file, or a pdf-preview block with a PDF file.

Table output must be a JSON object with "title" ("filename" for a spreadsheet), "columns" ([{"key", "label", "type"}]) and "rows" ([{…}]). HTML output is any valid HTML.

The script runs in a separate process without access to API keys or credentials, with a 30-second time-out.`;

/**
 * The tool registers this shape and the handler's input type is derived from it, so a field added
 * here reaches both.
 */
const inputSchema = z.object({
  language: z.enum(['python3', 'node', 'bun']).describe('Script runtime to use'),
  script: z
    .string()
    .describe(
      'Source of the script. It receives the input file paths as command-line arguments; the last argument is the output file path.',
    ),
  inputFiles: z
    .array(z.string())
    .describe(
      'Input files in the session folder (e.g. "long_responses/result.json") or the working directory, by relative or absolute path, and saved tool results. Copy any other file there first.',
    ),
  outputFile: z
    .string()
    .describe(
      'Output file name relative to the session\'s "data" folder. Choose a new name for each result, since the chat may still show the last one.',
    ),
});

type TransformInput = z.output<typeof inputSchema>;

/**
 * Answers a finished run whatever its exit code, and rejects when no runtime could be started. The
 * script sees `files` in the order given, so the caller has to put the output path last.
 */
async function runScript(
  { language, script }: TransformInput,
  files: string[],
  cwd: string,
  limits: Pick<CommandOptions, 'timeoutMs' | 'signal'>,
): Promise<CommandResult> {
  // A folder of its own, which no other user or parallel run can write to.
  const folder = await mkdtemp(join(tmpdir(), 'quelm-transform-'));
  try {
    const scriptFile = join(folder, language === 'python3' ? 'transform.py' : 'transform.js');
    await writeFile(scriptFile, script);
    // On Windows, Python would read and write texts in the code page of the system.
    const env = { ...environmentWithoutSecrets(), PYTHONUTF8: '1' };
    // Both attempts at starting a runtime share these arguments and limits. `runtimeEnv` is spread
    // last, so it wins over the common environment.
    const run = (command: string, runtimeEnv?: Record<string, string>) =>
      runCommand(command, [scriptFile, ...files], {
        cwd,
        env: { ...env, ...runtimeEnv },
        ...limits,
        ownGroup: true,
      });
    // For node and bun the language name is itself the command. Python has to be searched for,
    // under the same limits, and may not be found.
    const command = language === 'python3' ? await findPython({ env, ...limits }) : language;
    // Stays empty in two cases: no Python was found, or starting the command failed with ENOENT. A
    // script that ran and failed still gives a result, so it is not run a second time.
    const result =
      command &&
      (await run(command).catch((error: unknown) => {
        if (getErrorCode(error) !== 'ENOENT') throw error;
      }));
    if (result) return result;
    if (language !== 'node') throw new Error(`${language} is not installed. Use "node" instead.`);
    // Few users have Node, but the application itself runs on it.
    return await run(process.execPath, { ELECTRON_RUN_AS_NODE: '1' });
  } finally {
    // An error thrown in `finally` would replace the script's result or its real error, so a
    // failed clean-up is ignored.
    await rm(folder, { recursive: true, force: true }).catch(() => undefined);
  }
}

/** Node quotes a long line of the script before the error, and Python names the error last. */
function shortenError(text: string): string {
  // A text of 5000 characters keeps its first 500 and, through slice(-1500), its last 1500, with
  // the mark between them.
  return text.length > MAX_ERROR_LENGTH
    ? `${text.slice(0, MAX_ERROR_START)}\n…\n${text.slice(MAX_ERROR_START - MAX_ERROR_LENGTH)}`
    : text;
}

/** Changes whenever the file is written or replaced. */
function versionOf(path: string): string | undefined {
  // Without `throwIfNoEntry: false` a missing file would throw instead of giving undefined. The
  // bigint form is what provides `ctimeNs`. A folder counts as no file.
  const stats = statSync(path, { bigint: true, throwIfNoEntry: false });
  return stats?.isFile() ? `${stats.ino}:${stats.size}:${stats.ctimeNs}` : undefined;
}

export async function handleTransformData(
  scope: SessionToolScope,
  input: TransformInput,
  { timeoutMs = TRANSFORM_DATA_TIMEOUT_MS, signal }: { timeoutMs?: number; signal?: AbortSignal } = {},
): Promise<ToolResult> {
  const { inputFiles, outputFile } = input;
  const dataDir = getSessionDataPath(scope.workspaceRootPath, scope.sessionId);
  // `resolve` lets an absolute `outputFile` replace the data folder and lets ".." climb out of it,
  // so the check has to look at the resolved path. "../x.json", for example, ends up beside the
  // data folder and is refused.
  const output = resolve(dataDir, outputFile);
  if (!pathStartsWith(output, dataDir))
    return errorResult(`Error: outputFile must be within the session data directory. Got: ${outputFile}`);
  const inputs: string[] = [];
  for (const file of inputFiles) {
    const { path, isInside } = await findInputFile(scope, file);
    // Comes before the test for a missing file, so a path outside is refused as such and nothing
    // is said about whether it exists.
    if (!isInside)
      return errorResult(
        `Error: inputFile must be within the session directory or the working directory. Got: ${file}`,
      );
    if (!path) return errorResult(`Error: input file not found: ${file}`);
    inputs.push(path);
  }

  // The data folder is the script's working directory and must exist before the run. `outputFile`
  // may also name a subfolder, as in "q1/table.json", which the script then need not create.
  for (const folder of [dataDir, dirname(output)]) await mkdir(folder, { recursive: true });
  // Has to be read before the script starts, or there would be nothing to tell an old file from a
  // new one.
  const versionBefore = versionOf(output);
  let run: CommandResult;
  try {
    run = await runScript(input, [...inputs, output], dataDir, { timeoutMs, signal });
  } catch (error) {
    // Reached when the script could not be run, for instance because its runtime is missing. A
    // script that ran and failed is handled below.
    return errorResult(`Error running script: ${toErrorMessage(error)}`);
  }
  if (run.exitCode !== 0) {
    // The time-out goes first, since a killed script may have printed something that does not
    // explain its end. Otherwise stderr is preferred to stdout, and the fixed sentence serves when
    // both are empty. The default limit reads as "after 30s".
    const detail = run.timedOut
      ? `Script timed out after ${timeoutMs / 1000}s and was killed`
      : run.stderr || run.stdout || 'Script exited with non-zero code';
    toolsLog.debug(`transform_data failed: ${detail.slice(0, 200)}`);
    return errorResult(`Script failed (exit code ${run.exitCode}):\n${shortenError(detail)}`);
  }

  // A list or a figure that ends unsaid would pass for the whole.
  const stdout = truncate(
    run.stdout,
    MAX_STDOUT_LENGTH,
    '\n[Cut here: write longer results to the output file]',
  );
  // Undefined if the script made no file, or made a folder in its place. Writing the same contents
  // again still counts as output, because it moves the change time.
  const version = versionOf(output);
  // A file that an earlier run left is not this run's output.
  if (!version || version === versionBefore)
    return errorResult(
      `Script completed but output file was not created: ${outputFile}\n\nStdout: ${stdout}`,
    );
  toolsLog.debug(`transform_data succeeded: ${output}`);
  // When the script printed nothing but white space, `&&` yields an empty string and the message
  // ends after its first part.
  return textResult(
    `Output written to: ${output}\nUse this absolute path as the "src" value in your datatable, spreadsheet, html-preview, or pdf-preview block.${run.stdout.trim() && `\nStdout:\n${stdout}`}`,
  );
}

export function createTransformDataTool(scope: SessionToolScope) {
  // Only the signal is passed on, so calls by the agent keep the default time limit.
  return tool('transform_data', DESCRIPTION, inputSchema.shape, (input, extra) =>
    handleTransformData(scope, input, { signal: callSignal(extra) }),
  );
}
