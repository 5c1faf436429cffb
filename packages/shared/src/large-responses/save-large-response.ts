import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { debug } from '../logging/debug';

/** The file tools cut longer lines short. */
const MAX_LINE_LENGTH = 2000;
const LONG_RESPONSES_DIR = 'long_responses';
const MAX_LABEL_LENGTH = 30;

export interface SavedResponse {
  absolutePath: string;
  /** A session file reference, so with forward slashes on every platform. */
  relativePath: string;
}

function fileStem(toolName: string, label: string): string {
  const time = new Date().toISOString().replace(/[:.]/g, '-').replace('Z', '');
  return `${time}_${toolName.replace(/[^\w-]/g, '_')}_${label.replace(/\W/g, '_').slice(0, MAX_LABEL_LENGTH)}`;
}

/**
 * Spreads JSON over lines, in the order and spelling that it has: parsing would round a long id, for instance.
 * Other text stays as it is.
 */
function breakLongJsonLines(content: string): string {
  return content
    .split('\n')
    .map((line) => (line.length > MAX_LINE_LENGTH ? spreadJson(line) : line))
    .join('\n');
}

function spreadJson(line: string): string {
  try {
    JSON.parse(line);
    return indentJson(line);
  } catch {
    // No JSON, or a string with millions of escapes, on which the pattern runs out of memory.
    return line;
  }
}

function indentJson(json: string): string {
  let depth = 0;
  function newLine(change: number): string {
    depth += change;
    return `\n${'  '.repeat(depth)}`;
  }
  return json.replace(/"[^"\\]*(?:\\.[^"\\]*)*"|[{[]\s*[}\]]|[{}[\],:]|\s+/g, (token) => {
    if (token === '{' || token === '[') return token + newLine(1);
    if (token === '}' || token === ']') return newLine(-1) + token;
    if (token === ',') return token + newLine(0);
    if (token === ':') return ': ';
    return token.trim();
  });
}

/** Parallel calls of one tool can end in the same millisecond, and must not replace each other's data. */
function writeUnderFreeName(dir: string, stem: string, content: string): string {
  for (let counter = 1; ; counter++) {
    const name = counter === 1 ? `${stem}.txt` : `${stem}-${counter}.txt`;
    try {
      writeFileSync(join(dir, name), content, { flag: 'wx' });
      return name;
    } catch (error) {
      if (getErrorCode(error) !== 'EEXIST') throw error;
    }
  }
}

/** Writes a tool result into the session's folder. Null when that fails. */
export function saveLargeResponse(
  sessionPath: string,
  toolName: string,
  label: string,
  content: string,
): SavedResponse | null {
  try {
    const dir = join(sessionPath, LONG_RESPONSES_DIR);
    mkdirSync(dir, { recursive: true });
    const name = writeUnderFreeName(dir, fileStem(toolName, label), breakLongJsonLines(content));
    const relativePath = `${LONG_RESPONSES_DIR}/${name}`;
    debug('large-response', `Saved ${content.length} bytes to ${relativePath}`);
    return { absolutePath: join(dir, name), relativePath };
  } catch (error) {
    debug('large-response', `Failed to save: ${toErrorMessage(error)}`);
    return null;
  }
}
