import { Fragment, useMemo } from 'react';
import { cn } from '../../ui/cn';
import { diffLanguageForFile } from './diff-language';
import type { FileDiff } from './unified-diff';
import { useDiffTokens } from './use-diff-tokens';
import { changedWords, splitAtMarks } from './word-marks';

const LINE_LOOKS = {
  context: { row: '', bar: 'border-transparent', word: '', sign: '' },
  addition: { row: 'bg-success/10', bar: 'border-success', word: 'bg-success/20', sign: 'Added' },
  deletion: {
    row: 'bg-destructive/10',
    bar: 'border-destructive',
    word: 'bg-destructive/20',
    sign: 'Removed',
  },
};

/** One file's changes in unified style, with syntax colours and the changed words marked. */
export function DiffView({ fileDiff, language }: { fileDiff: FileDiff; language?: string }) {
  const { name, hunks } = fileDiff;
  const lines = useMemo(() => hunks.flatMap((hunk) => hunk.lines), [hunks]);
  const marks = useMemo(() => new Map(hunks.flatMap((hunk) => [...changedWords(hunk.lines)])), [hunks]);
  const headers = new Map(hunks.slice(1).map((hunk) => [hunk.lines[0], hunk.header]));
  const tokensOf = useDiffTokens(lines, diffLanguageForFile(name, language));
  const rows = lines.map((line, position) => ({ line, position, look: LINE_LOOKS[line.kind] }));

  return (
    <div className="overflow-x-auto">
      <table className="min-w-full border-separate border-spacing-0 font-mono text-sm leading-[1.6]">
        <tbody>
          {rows.map(({ line, position, look }) => (
            <Fragment key={position}>
              {headers.has(line) && (
                <tr className="select-none bg-foreground/4 text-muted-foreground text-xs">
                  <td colSpan={2} className="px-3 py-1">
                    {headers.get(line)}
                  </td>
                </tr>
              )}
              <tr data-line={line.kind} className={look.row}>
                <td
                  className={cn(
                    'relative w-px select-none border-l-3 pr-3 pl-2.5 text-right text-muted-foreground text-xs',
                    look.bar,
                  )}
                >
                  <span className="sr-only">{look.sign}</span>
                  {line.newNumber ?? line.oldNumber}
                </td>
                <td className="h-[1.6em] whitespace-pre pr-3">
                  {splitAtMarks(tokensOf(position), marks.get(line)).map(
                    ({ start, text, light, dark, changed }) => (
                      <span
                        key={start}
                        className={cn(
                          light && 'text-(--on-light) dark:text-(--on-dark)',
                          changed && look.word,
                        )}
                        style={{ '--on-light': light, '--on-dark': dark }}
                      >
                        {text}
                      </span>
                    ),
                  )}
                </td>
              </tr>
            </Fragment>
          ))}
        </tbody>
      </table>
    </div>
  );
}
