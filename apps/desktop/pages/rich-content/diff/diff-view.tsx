/*
 * Draws the hunks of one file as a table, unified or side by side. The lines of all hunks form one
 * list, and a line's position in it serves both as row key and as index of its coloured tokens.
 * Those tokens are cut at the edges of changed words and become the spans of a cell. Marks and
 * positions are looked up by the line object itself, so lines must be passed on as they are, never
 * copied.
 */
import type { DiffLine, FileDiff } from '@ostral/core/blocks/unified-diff';
import type { DiffViewerPreferences } from '@ostral/core/config/user-preferences';
import { Fragment, useMemo } from 'react';
import { cn } from '../../ui/cn';
import { languageForFileName } from '../code/content-language';
import { pairDiffLines } from './side-by-side';
import { useDiffTokens } from './use-diff-tokens';
import { changedWords, splitAtMarks } from './word-marks';

/**
 * Context has a transparent bar instead of none, so its numbers stay in line with those of changed
 * lines.
 */
const LINE_LOOKS = {
  context: { element: 'span', row: '', bar: 'border-transparent', word: '', sign: '' },
  addition: {
    element: 'ins',
    row: 'bg-success/10',
    bar: 'border-success',
    word: 'bg-success/20',
    sign: 'Added',
  },
  deletion: {
    element: 'del',
    row: 'bg-destructive/10',
    bar: 'border-destructive',
    word: 'bg-destructive/20',
    sign: 'Removed',
  },
} as const;

interface LineCellsProps {
  kind: DiffLine['kind'];
  number: number | undefined;
  /**
   * Cut so that each piece has one pair of colours and is wholly changed or wholly unchanged.
   */
  pieces: ReturnType<typeof splitAtMarks>;
  tinted: boolean;
}

function LineCells({ kind, number, pieces, tinted }: LineCellsProps) {
  const look = LINE_LOOKS[kind];
  // Needs the capital, because JSX reads a lower-case tag as the name of an HTML element.
  const { element: Line } = look;
  return (
    <>
      <td
        className={cn(
          'relative w-px select-none border-l-3 pr-3 pl-2.5 text-right text-muted-foreground text-xs',
          look.bar,
          tinted && look.row,
        )}
      >
        <span className="sr-only">{look.sign}</span>
        {number}
      </td>
      <td className={cn('h-[1.6em] whitespace-pre pr-3 [unicode-bidi:plaintext]', tinted && look.row)}>
        {/* Struck out and underlined only where it is copied to, which has no colours. */}
        <Line className="text-inherit no-underline">
          {pieces.map(({ start, text, light, dark, changed }) => (
            <span
              key={start}
              className={cn(light && 'text-(--on-light) dark:text-(--on-dark)', changed && look.word)}
              style={{ '--on-light': light, '--on-dark': dark }}
            >
              {text}
            </span>
          ))}
        </Line>
      </td>
    </>
  );
}

interface DiffViewProps extends DiffViewerPreferences {
  fileDiff: FileDiff;
  language?: string;
}

/** One file's changes, with syntax colours and the changed words marked. */
export function DiffView({ fileDiff, language, diffStyle = 'unified', disableBackground }: DiffViewProps) {
  const { name, hunks } = fileDiff;
  // Must keep its identity between renders: `useDiffTokens` has it among its effect's
  // dependencies, and a new array would restart the delay and withdraw the running request.
  const lines = useMemo(() => hunks.flatMap((hunk) => hunk.lines), [hunks]);
  // Compared hunk by hunk, so that a removed line ending one hunk is not paired with an added line
  // opening the next.
  const marks = useMemo(() => new Map(hunks.flatMap((hunk) => [...changedWords(hunk.lines)])), [hunks]);
  const positions = new Map(lines.map((line, position) => [line, position]));
  const positionOf = (line: DiffLine | undefined) => (line && positions.get(line)) ?? 0;
  const tokensOf = useDiffTokens(lines, language ?? languageForFileName(name));

  function cells(line: DiffLine | undefined, number: number | undefined) {
    // The empty side still spans its number and text columns, which keeps the other side in its
    // half.
    if (!line) return <td colSpan={2} className="bg-foreground/2" />;
    // Until colours arrive the tokens are one plain run, so text and word marks show at once.
    const pieces = splitAtMarks(tokensOf(positionOf(line)), marks.get(line));
    return <LineCells kind={line.kind} number={number} pieces={pieces} tinted={!disableBackground} />;
  }

  const unifiedRows = (hunkLines: DiffLine[]) =>
    hunkLines.map((line) => (
      <tr key={positionOf(line)} data-line={line.kind}>
        {cells(line, line.newNumber ?? line.oldNumber)}
      </tr>
    ));

  // A context line stands on both sides, and a changed pair takes its key from the removed line.
  // Each line lands in one row only, so the keys stay distinct.
  const splitRows = (hunkLines: DiffLine[]) =>
    pairDiffLines(hunkLines).map(({ before, after }) => (
      <tr key={positionOf(before ?? after)} className="*:even:w-1/2">
        {cells(before, before?.oldNumber)}
        {cells(after, after?.newNumber)}
      </tr>
    ));

  // Headers are shown only between hunks, as separators, so the first is left out. A hunk without
  // lines has no position and uses its header as key.
  return (
    <div className="overflow-x-auto">
      <table
        data-diff-style={diffStyle}
        className="min-w-full border-separate border-spacing-0 font-mono text-sm leading-[1.6]"
      >
        <tbody>
          {hunks.map((hunk, index) => (
            <Fragment key={hunk.lines[0] ? positionOf(hunk.lines[0]) : hunk.header}>
              {index > 0 && (
                <tr className="select-none bg-foreground/4 text-muted-foreground text-xs">
                  <td colSpan={diffStyle === 'split' ? 4 : 2} className="px-3 py-1">
                    {hunk.header}
                  </td>
                </tr>
              )}
              {diffStyle === 'split' ? splitRows(hunk.lines) : unifiedRows(hunk.lines)}
            </Fragment>
          ))}
        </tbody>
      </table>
    </div>
  );
}
