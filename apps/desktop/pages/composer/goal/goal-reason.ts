const SHORT_REASON_LENGTH = 240;
const NUMBERED_MARKER = /(?<=^|\s)(?:\((\d{1,2})\)|(\d{1,2})[.)])\s+/g;

interface Marker {
  start: number;
  /** Where the item's text begins. */
  end: number;
  number: number;
}

function findRuns(text: string): Marker[][] {
  const runs: Marker[][] = [];
  for (const match of text.matchAll(NUMBERED_MARKER)) {
    const marker = {
      start: match.index,
      end: match.index + match[0].length,
      number: Number(match[1] ?? match[2]),
    };
    const run = runs.at(-1);
    if (run?.at(-1)?.number === marker.number - 1) run.push(marker);
    else runs.push([marker]);
  }
  return runs.filter((run) => run.length > 1);
}

/** Turns lists written within a sentence, "(1) this; (2) that", into list lines. */
export function reflowNumberedRuns(text: string): string {
  const runs = findRuns(text);
  let result = '';
  let cursor = 0;
  for (const [runIndex, run] of runs.entries()) {
    const lead = text.slice(cursor, run[0]?.start);
    result += lead.endsWith('\n') ? lead : `${lead}\n`;
    for (const [index, { end, number }] of run.entries()) {
      // The last item ends with its sentence.
      const sentenceEnd = end + text.slice(end, runs[runIndex + 1]?.[0]?.start).search(/(?<=[.!?])\s|\n|$/);
      cursor = run[index + 1]?.start ?? sentenceEnd;
      result += `${number}. ${text.slice(end, cursor).trim().replace(/[;,]$/, '')}\n`;
    }
    // Without an empty line, what follows would continue the last item.
    if (cursor < text.length) result += '\n';
  }
  return result + text.slice(cursor);
}

export function formatGoalReason(reason: string): { full: string; short: string } {
  const full = reflowNumberedRuns(reason.trim()).trim();
  const short =
    full.length > SHORT_REASON_LENGTH
      ? `${full.slice(0, SHORT_REASON_LENGTH).replace(/\s+\S*$/, '')}…`
      : full;
  return { full, short };
}
