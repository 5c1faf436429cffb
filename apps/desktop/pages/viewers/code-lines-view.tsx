import { resolveCodeLanguage } from '../rich-content/code/code-language';
import { languageForFileName } from '../rich-content/code/content-language';
import { useHighlightedCode } from '../rich-content/code/use-highlighted-code';
import { TrustedHtml } from '../ui/trusted-html';

interface CodeLinesViewProps {
  code: string;
  language?: string;
  filePath?: string;
  startLine?: number;
}

export function CodeLinesView({ code, language, filePath = '', startLine = 1 }: CodeLinesViewProps) {
  const html = useHighlightedCode(code, resolveCodeLanguage(language ?? languageForFileName(filePath)));
  const lineNumbers = code.split('\n').map((_line, index) => startLine + index);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: long lines are scrolled from the keyboard
    <div tabIndex={0} className="focus-ring flex flex-1 overflow-x-auto font-mono text-sm leading-[1.6]">
      <pre
        aria-hidden
        className="sticky left-0 min-w-15 shrink-0 select-none border-r bg-card py-4 pr-3 pl-4 text-right text-muted-foreground"
      >
        {lineNumbers.join('\n')}
      </pre>
      {html === undefined ? (
        <pre className="p-4">{code}</pre>
      ) : (
        <TrustedHtml html={html} source="code-highlighter" className="p-4 *:bg-transparent!" />
      )}
    </div>
  );
}
