import { isTooDeep } from '@ostral/core/markdown/markdown-depth';
import { HTML, MARKDOWN, MESSAGE, TYPED_TEXT } from '@ostral/core/markdown/markdown-plugins';
import { type ComponentProps, memo, type ReactNode, useCallback, useContext, useMemo, useState } from 'react';
import Markdown, { type Components, type ExtraProps, type Options } from 'react-markdown';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize from 'rehype-sanitize';
import remarkGfm from 'remark-gfm';
import { cn } from '../../ui/cn';
import { BlockBoundary } from '../block-boundary';
import { remarkCollapsibleSections } from './collapsible-sections';
import { drawWhenNear } from './far-text';
import { withFrontMatter } from './front-matter';
import { renderMarkdownCode } from './markdown-code';
import { MarkdownImage } from './markdown-image';
import { MarkdownLink } from './markdown-link';
import type { MarkdownMode } from './markdown-mode';
import { type MarkdownLinkOptions, MarkdownOptionsContext } from './markdown-options';
import { CollapsibleMarkdownSection } from './markdown-section';
import { MarkdownTable } from './markdown-table';
import { PlainWords } from './plain-words';
import { SAFE_HTML_SCHEMA, safeUrl, withLiteralUnknownTags } from './safe-html';
import { splitMarkdown } from './split-markdown';

type Plugins = NonNullable<Options['remarkPlugins']>;

const REMARK_PLUGINS: Plugins = [...MARKDOWN, withFrontMatter, withLiteralUnknownTags];
const MESSAGE_REMARK_PLUGINS = {
  chat: [...MESSAGE, withLiteralUnknownTags],
  composer: TYPED_TEXT,
  mail: [remarkGfm],
} satisfies Record<string, Plugins>;
const COLLAPSIBLE_REMARK_PLUGINS: Plugins = [...REMARK_PLUGINS, remarkCollapsibleSections];
const REHYPE_PLUGINS: Plugins = [[rehypeSanitize, SAFE_HTML_SCHEMA], ...HTML];
/** Reading HTML takes as long as all the rest, and most texts hold none. */
const REHYPE_PLUGINS_WITH_HTML: Plugins = [rehypeRaw, ...REHYPE_PLUGINS];

function MarkdownDiv({ node, ...props }: ComponentProps<'div'> & ExtraProps) {
  const { collapsible } = useContext(MarkdownOptionsContext);
  const { dataSectionId, dataHeadingLevel } = node?.properties ?? {};
  if (!collapsible || !dataSectionId || !dataHeadingLevel) return <div {...props} />;
  return (
    <CollapsibleMarkdownSection sectionId={String(dataSectionId)} headingLevel={Number(dataHeadingLevel)}>
      {props.children}
    </CollapsibleMarkdownSection>
  );
}

const TERMINAL_ELEMENTS: Components = {
  a: MarkdownLink,
  div: MarkdownDiv,
  img: MarkdownImage,
  pre: ({ children }) => <pre className="my-1 whitespace-pre-wrap">{children}</pre>,
};

const RICH_ELEMENTS: Components = {
  a: MarkdownLink,
  div: MarkdownDiv,
  img: MarkdownImage,
  code: renderMarkdownCode,
  pre: ({ children }) => children,
  table: MarkdownTable,
};

interface MarkdownRendererProps extends MarkdownLinkOptions {
  children: string;
  mode?: MarkdownMode;
  className?: string;
  /** Lets the reader fold the sections under headings. */
  collapsible?: boolean;
  hideFirstMermaidExpand?: boolean;
  /**
   * Where a message was written, whose lines end as they were ended: by the agent in the chat, or by a person in the
   * composer, whose HTML and indentation are shown as they were typed, too. A mail is one that went out, for any reader
   * of Markdown. Any other text is a document.
   */
  writtenIn?: keyof typeof MESSAGE_REMARK_PLUGINS;
  /**
   * For a text that may be long: what becomes of its parts that are far from the view. "skipped" ones are not laid out.
   * "unparsed" ones stand as plain words until they come near or find in page wants them.
   */
  farParts?: 'skipped' | 'unparsed';
}

interface PartProps extends Pick<MarkdownRendererProps, 'writtenIn'> {
  text: string;
  mode: MarkdownMode;
  collapsible: boolean;
}

const PlainText = ({ text }: { text: string }) => <p className="whitespace-pre-wrap">{text}</p>;

const MarkdownPart = memo(function MarkdownPart({ text, mode, collapsible, writtenIn }: PartProps) {
  const remarkPlugins = writtenIn ? MESSAGE_REMARK_PLUGINS[writtenIn] : REMARK_PLUGINS;
  const plainText = <PlainText text={text} />;
  return (
    <BlockBoundary code={text} fallback={plainText}>
      {isTooDeep(text) ? (
        plainText
      ) : (
        <Markdown
          remarkPlugins={collapsible ? COLLAPSIBLE_REMARK_PLUGINS : remarkPlugins}
          rehypePlugins={text.includes('<') ? REHYPE_PLUGINS_WITH_HTML : REHYPE_PLUGINS}
          urlTransform={safeUrl}
          components={mode === 'terminal' ? TERMINAL_ELEMENTS : RICH_ELEMENTS}
        >
          {text}
        </Markdown>
      )}
    </BlockBoundary>
  );
});

/** About as high as the text will be once it is drawn. */
function estimateHeight(text: string): number {
  return text.split('\n').reduce((height, line) => height + Math.ceil(line.length / 100) * 24, 0);
}

/** A part that the browser lays out only near the view, with room at its sides for what it would cut off there. */
function SkippablePart({
  isDrawnFar,
  isOnly,
  ...part
}: PartProps & { isDrawnFar: boolean; isOnly: boolean }) {
  const [isDrawn, setDrawn] = useState(isDrawnFar);
  const { text } = part;
  const [height] = useState(() => estimateHeight(text));
  const watch = useCallback(
    (box: HTMLDivElement) => (isDrawn ? undefined : drawWhenNear(box, { text, draw: () => setDrawn(true) })),
    [isDrawn, text],
  );
  return (
    <div
      ref={watch}
      data-part
      data-plain-words={!isDrawn || undefined}
      className={cn(
        // The margins of two parts do not collapse, so the next one's stands for both.
        '-mx-2 px-2 *:last:mb-0',
        // A short text has its real height from when it is drawn, or the end of the chat would move.
        !(isDrawn && isOnly) && '[content-visibility:auto]',
        !isDrawn && 'whitespace-pre-wrap',
      )}
      style={{ containIntrinsicHeight: `auto ${height}px` }}
    >
      {isDrawn ? <MarkdownPart {...part} /> : <PlainWords text={text} />}
    </div>
  );
}

function findLeadingDiagram(text: string): string | undefined {
  return /^\s*```mermaid\n(.*?)\n?```/s.exec(text)?.[1] || undefined;
}

/** The one place where agent-written text becomes a view. It takes its type size from its surroundings. */
export function MarkdownRenderer({
  children: text,
  mode = 'minimal',
  className,
  collapsible = false,
  hideFirstMermaidExpand = true,
  writtenIn,
  farParts,
  onUrlClick,
  onFileClick,
  renderLink,
}: MarkdownRendererProps) {
  const leadingDiagram = hideFirstMermaidExpand ? findLeadingDiagram(text) : undefined;
  const options = useMemo(
    () => ({ collapsible, leadingDiagram, onUrlClick, onFileClick, renderLink }),
    [collapsible, leadingDiagram, onUrlClick, onFileClick, renderLink],
  );
  // A section reaches over any number of parts.
  const parts = useMemo(() => (collapsible ? [text] : splitMarkdown(text)), [text, collapsible]);
  return (
    <div data-mode={mode} className={cn('markdown-content leading-relaxed', className)}>
      <MarkdownOptionsContext value={options}>
        {parts.map((text, index) => {
          const part = { text, mode, collapsible, writtenIn };
          return farParts ? (
            <SkippablePart
              key={index}
              {...part}
              isDrawnFar={farParts === 'skipped'}
              isOnly={parts.length === 1}
            />
          ) : (
            <MarkdownPart key={index} {...part} />
          );
        })}
      </MarkdownOptionsContext>
    </div>
  );
}

/** For long transcripts: only a new id, text or mode draws it again, never a new callback or class. */
export const MemoizedMarkdown = memo<(props: MarkdownRendererProps & { id?: string }) => ReactNode>(
  MarkdownRenderer,
  (before, after) =>
    before.children === after.children &&
    before.mode === after.mode &&
    (!before.id || !after.id || before.id === after.id),
);

/** Small text for lists and cards. */
export function CompactMarkdown({
  className,
  ...props
}: Pick<MarkdownRendererProps, 'children' | 'className' | 'renderLink'>) {
  return (
    <MarkdownRenderer
      writtenIn="chat"
      className={cn('text-[0.85rem]/relaxed text-foreground/85', className)}
      {...props}
    />
  );
}
