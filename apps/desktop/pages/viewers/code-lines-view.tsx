import { useMemo, useState } from 'react';
import { resolveCodeLanguage } from '../rich-content/code/code-language';
import { languageForFileName } from '../rich-content/code/content-language';
import { useHighlightedCode } from '../rich-content/code/use-highlighted-code';
import { useSoughtText } from '../stores/app/sought-text-store';
import { Button } from '../ui/button';
import { TrustedHtml } from '../ui/trusted-html';

/** Laying out more at once would freeze the window. */
const SHOWN_CHARS = 200_000;

const PART_LINES = 200;

/** Lines of which the browser lays out only those near the view, since find in page can want the whole of a long text. */
function PlainLines({ lines }: { lines: readonly string[] }) {
  const starts = Array.from({ length: Math.ceil(lines.length / PART_LINES) }, (_, part) => part * PART_LINES);
  return (
    <pre className="p-4">
      {starts.map((start) => {
        const part = lines.slice(start, start + PART_LINES);
        return (
          <span
            key={start}
            className="block [content-visibility:auto]"
            style={{ containIntrinsicHeight: `${part.length}lh` }}
          >
            {`${part.join('\n')}\n`}
          </span>
        );
      })}
    </pre>
  );
}

/** The start of a text, up to the end of a line where one is near. */
function startOf(code: string, length: number): string {
  const lineEnd = code.indexOf('\n', length);
  return code.slice(0, lineEnd < 2 * length ? Math.max(lineEnd, length) : length);
}

/** Where the last of what find in page looks for ends, to which the user can go straight from the first. */
function endOfSought(code: string, sought: RegExp | null): number {
  const last = sought && [...code.matchAll(new RegExp(sought, 'gi'))].at(-1);
  return last ? last.index + last[0].length : 0;
}

interface CodeLinesViewProps {
  code: string;
  language?: string;
  filePath?: string;
  startLine?: number;
}

export function CodeLinesView({ code: text, language, filePath = '', startLine = 1 }: CodeLinesViewProps) {
  const [shownChars, setShownChars] = useState(SHOWN_CHARS);
  // Markup and plain text break lines at different characters.
  const wholeCode = text.replace(/\r\n?/g, '\n');
  const sought = useSoughtText(({ pattern }) => (wholeCode.length > shownChars ? pattern : null));
  const soughtEnd = useMemo(() => endOfSought(wholeCode, sought), [wholeCode, sought]);
  if (soughtEnd > shownChars) setShownChars(soughtEnd + SHOWN_CHARS);
  const code = startOf(wholeCode, shownChars);
  const codeLanguage = resolveCodeLanguage(language ?? languageForFileName(filePath));
  const html = useHighlightedCode(code, codeLanguage);
  const codeLines = code.split('\n');
  const lineNumbers = codeLines.map((_line, index) => startLine + index);
  const lines = (
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled from the keyboard
      tabIndex={0}
      data-language={codeLanguage}
      className="focus-ring flex flex-1 overflow-x-auto font-mono text-sm leading-[1.6]"
    >
      <pre
        aria-hidden
        className="sticky left-0 min-w-15 shrink-0 select-none border-r bg-card py-4 pr-3 pl-4 text-right text-muted-foreground"
      >
        {lineNumbers.join('\n')}
      </pre>
      {html === undefined ? (
        <PlainLines lines={codeLines} />
      ) : (
        <TrustedHtml html={html} source="code-highlighter" className="p-4 *:bg-transparent!" />
      )}
    </div>
  );
  if (code.length === wholeCode.length) return lines;
  return (
    <>
      {lines}
      <div className="flex items-center justify-center gap-3 border-t p-3 text-muted-foreground text-xs">
        Showing the first {Math.round((code.length / wholeCode.length) * 100)}%
        <Button size="sm" variant="outline" onClick={() => setShownChars(shownChars + SHOWN_CHARS)}>
          Show more
        </Button>
      </div>
    </>
  );
}
