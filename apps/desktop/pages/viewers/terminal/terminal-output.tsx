// biome-ignore-all lint/suspicious/noArrayIndexKey: the lines of a finished output never move
import { Terminal } from 'lucide-react';
import type { ReactNode } from 'react';
import { CopyButton } from '../../rich-content/frame/copy-button';
import { cn } from '../../ui/cn';
import { StatusBadge } from '../../ui/status-badge';
import { parseAnsiSpans, stripAnsi } from './ansi';
import { looksLikeGrepLines, parseGrepLines } from './grep-lines';

/**
 * Colour sequences are stripped first, because a line is recognised only when its digits stand at
 * the very start. A line such as "12:foo" becomes a highlighted match numbered 12, and "13-bar" a
 * muted line of context. A line without a number has an empty lineNum, so it gets no number column
 * and is shown whole and muted.
 */
function SearchLines({ output }: { output: string }) {
  return parseGrepLines(stripAnsi(output)).map(({ lineNum, isMatch, content }, index) => (
    <div
      key={index}
      className={cn('flex min-h-lh gap-2', isMatch ? 'bg-success/8' : 'text-muted-foreground')}
    >
      {lineNum && (
        <span className={cn('min-w-12 shrink-0 select-none text-right', isMatch && 'text-success-text')}>
          {lineNum}
          {isMatch ? ':' : '-'}
        </span>
      )}
      {content}
    </div>
  ));
}

/** Each is the paper's colour in one of the themes. */
const BLACK_AND_WHITES = ['#1a1a1a', '#e4e4e4', '#ffffff'];

/**
 * Output that is empty or consists of nothing but colour sequences yields no spans and gets the
 * placeholder. A black or white foreground is dropped so that the text takes the theme's own
 * colour: code 37 gives '#e4e4e4', which would vanish on paper of that colour. With a background
 * set it is kept, as the text is then read against that background and not against the paper.
 */
function ColouredText({ output }: { output: string }) {
  const spans = parseAnsiSpans(output);
  if (spans.length === 0) return <span className="text-muted-foreground">(no output)</span>;
  return spans.map(({ text, fg, bg, bold }, index) => (
    <span
      key={index}
      className={cn(bold && 'font-bold', bg && 'rounded-xs px-0.5')}
      style={{ color: fg && !bg && BLACK_AND_WHITES.includes(fg) ? undefined : fg, backgroundColor: bg }}
    >
      {text}
    </span>
  ));
}

/**
 * The copy button gets the text without colour sequences, so that a paste holds plain characters.
 * Children stand between the label and the button, which its left margin pushes to the far end.
 */
function BlockHeader({ label, text, children }: { label: string; text: string; children?: ReactNode }) {
  return (
    <div className="mb-1 flex items-center gap-2 font-sans text-muted-foreground text-xs">
      <Terminal className="size-3" />
      {label}
      {children}
      <CopyButton
        content={stripAnsi(text)}
        title={`Copy ${label.toLowerCase()}`}
        size="sm"
        className="ml-auto"
      />
    </div>
  );
}

/**
 * The output may still hold colour sequences and carriage returns. An exitCode of undefined means
 * that none is known and hides the badge, whereas 0 shows it as a success.
 */
export interface TerminalOutputProps {
  command: string;
  output: string;
  exitCode?: number;
  /** Whether lines that begin with a number may be matches. */
  isSearch: boolean;
}

/**
 * Each state of a progress bar ends up on a line of its own: "10%\r50%\n" is shown as two lines.
 * The lookahead spares the carriage return of a Windows line ending, which would otherwise become
 * an extra empty line. The header and the body both use the replaced text, so what is copied has
 * the same lines as what is shown.
 */
export function TerminalOutput({ command, output: printed, exitCode, isSearch }: TerminalOutputProps) {
  // A progress bar goes back to the start of its line.
  const output = printed.replace(/\r(?![\r\n])/g, '\n');
  // isSearch alone does not choose the search view. The output must also look like numbered
  // matches, else it is shown as coloured text.
  return (
    <div className="space-y-4 p-5 font-mono text-sm leading-[1.6]">
      <div>
        <BlockHeader label="Command" text={command} />
        <pre className="min-h-lh overflow-x-auto">{command}</pre>
      </div>
      <div>
        <BlockHeader label="Output" text={output}>
          {exitCode !== undefined && (
            <StatusBadge size="sm" variant={exitCode === 0 ? 'success' : 'error'}>
              exit {exitCode}
            </StatusBadge>
          )}
        </BlockHeader>
        <div className="wrap-anywhere whitespace-pre-wrap">
          {isSearch && looksLikeGrepLines(output) ? (
            <SearchLines output={output} />
          ) : (
            <ColouredText output={output} />
          )}
        </div>
      </div>
    </div>
  );
}
