/*
 * Shows code either as plain text, as coloured text or as a framed block with a heading and a copy
 * button, depending on `mode`. The language tag is resolved once in `CodeBlock` and passed down.
 * Colouring is asynchronous, so the coloured form starts from the plain one and falls back to it
 * whenever the hook has no HTML. `InlineCode` stands apart: it is never coloured and takes any
 * React children.
 */
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { TrustedHtml } from '../../ui/trusted-html';
import { REVEAL_ON_HOVER } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import type { MarkdownMode } from '../markdown/markdown-mode';
import { resolveCodeLanguage } from './code-language';
import { useHighlightedCode } from './use-highlighted-code';

interface CodeBlockProps {
  code: string;
  language?: string;
  mode?: MarkdownMode;
  className?: string;
  /** Used only where no `CodeThemeContext` is provided. */
  forcedTheme?: 'light' | 'dark';
}

const CODE_TEXT = 'wrap-anywhere whitespace-pre-wrap font-mono text-[12.5px] leading-relaxed';

function PlainCode({ code, className }: CodeBlockProps) {
  return (
    <pre className={cn(CODE_TEXT, className)}>
      <code>{code}</code>
    </pre>
  );
}

function ColouredCode({ code, language = 'text', className, forcedTheme }: CodeBlockProps) {
  const html = useHighlightedCode(code, language, forcedTheme);
  // No HTML means that colouring is under way, has failed or was refused for length, so the code
  // stays readable in each case. Both forms share `CODE_TEXT`, which keeps font and wrapping the
  // same when one replaces the other.
  if (html === undefined) return <PlainCode code={code} className={className} />;
  // The highlighter's HTML brings its own `pre`, with an inline background that only an important
  // rule overrides. The `*:` classes reach that child, which would otherwise not wrap its lines.
  return (
    <TrustedHtml
      html={html}
      source="code-highlighter"
      className={cn(CODE_TEXT, '*:whitespace-pre-wrap *:bg-transparent!', className)}
    />
  );
}

export function CodeBlock({
  code,
  language: tag = 'text',
  mode = 'full',
  className,
  forcedTheme,
}: CodeBlockProps) {
  // Label, `data-language` and highlighter get the same resolved name, so `ts` and `typescript`
  // blocks with equal code share one cache entry per theme.
  const language = resolveCodeLanguage(tag);
  if (mode === 'terminal') return <PlainCode code={code} className={className} />;
  if (mode === 'minimal')
    return <ColouredCode code={code} language={language} className={className} forcedTheme={forcedTheme} />;
  // Here `className` styles the frame, while in the other two modes it goes to the code itself.
  return (
    <div
      data-block="code"
      data-language={language}
      className={cn('group/block overflow-hidden rounded-lg border bg-foreground/2', className)}
    >
      <div className="flex h-8 select-none items-center justify-between pr-1 pl-3">
        <span className="font-medium font-sans text-2xs text-muted-foreground uppercase tracking-wider">
          {language === 'text' ? 'plain text' : language}
        </span>
        <CopyButton
          content={code}
          title="Copy code"
          failureLog="Failed to copy code:"
          size="sm"
          className={REVEAL_ON_HOVER}
        />
      </div>
      <ColouredCode
        code={code}
        language={language}
        className="overflow-x-auto px-3 pb-3"
        forcedTheme={forcedTheme}
      />
    </div>
  );
}

export function InlineCode({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <code
      className={cn(
        'rounded-sm border border-foreground/5 bg-foreground/3 box-decoration-clone px-1 py-px font-mono text-[0.88em] text-foreground/80',
        className,
      )}
    >
      {children}
    </code>
  );
}
