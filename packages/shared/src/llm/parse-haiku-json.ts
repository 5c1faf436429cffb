import { debug } from '../logging/debug';

const FIRST_FENCED_BLOCK = /```(?:json)?\s*(.*?)```/s;
/** For JSON that holds a fence in one of its own strings. */
const OUTERMOST_FENCES = /```(?:json)?\s*(.*)```/s;

/** The JSON value in a model's reply, bare or fenced. Throws when there is none. */
export function parseHaikuJson(text: string): unknown {
  const reply = text.trim();
  const fenced = [FIRST_FENCED_BLOCK, OUTERMOST_FENCES].flatMap(
    (fence) => fence.exec(reply)?.[1]?.trim() || [],
  );
  let failure: unknown;
  for (const candidate of [reply, ...fenced]) {
    try {
      return JSON.parse(candidate);
    } catch (error) {
      failure = error;
    }
  }
  debug(`[haiku] Failed to parse JSON from response (${reply.length} chars)`);
  throw failure;
}
