/*
 * Picks the view for a code element of parsed Markdown: typeset math first, then a block, else
 * inline code. The class name carries the math mark or the language tag, while the code itself is
 * gathered from the syntax tree. A block becomes a rich one only when its tag is a known kind.
 */
import { type ComponentProps, lazy, Suspense, useContext } from 'react';
import type { ExtraProps } from 'react-markdown';
import { CodeBlock, InlineCode } from '../code/code-block';
import { RichBlock } from '../rich-block';
import { isRichBlockKind } from '../rich-blocks';
import { MarkdownOptionsContext } from './markdown-options';

const TypesetMath = lazy(() => import('./typeset-math'));

type HtmlNode = NonNullable<ExtraProps['node']>['children'][number];

function textOf(node: HtmlNode | undefined): string {
  if (node?.type === 'text') return node.value;
  return node?.type === 'element' ? node.children.map(textOf).join('') : '';
}

function FencedBlock({ tag, code }: { tag: string | undefined; code: string }) {
  const { leadingDiagram } = useContext(MarkdownOptionsContext);
  if (!isRichBlockKind(tag)) return <CodeBlock code={code} language={tag} className="my-2" />;
  return (
    <RichBlock
      kind={tag}
      code={code}
      showExpandButton={tag === 'mermaid' ? code !== leadingDiagram : undefined}
    />
  );
}

export function renderMarkdownCode({ node, className = '', children }: ComponentProps<'code'> & ExtraProps) {
  // A fence's text ends in a line break that is not part of the code. Just one is cut, so blank
  // last lines stay.
  const code = textOf(node).replace(/\n$/, '');
  const math = /\bmath-(inline|display)\b/.exec(className)?.[1];
  if (math) {
    return (
      <Suspense fallback={code}>
        <TypesetMath tex={code} display={math === 'display'} />
      </Suspense>
    );
  }

  const tag = /language-([\w-]+)/.exec(className)?.[1];
  // A code span may be broken over source lines too, but only a block keeps the line breaks.
  const spansLines = node?.position?.start.line !== node?.position?.end.line;
  // A fence without a language has no class, so its line break tells it from a span: "ls\n" is a
  // block.
  const isBlock = tag !== undefined || (spansLines && textOf(node).includes('\n'));
  return isBlock ? <FencedBlock tag={tag} code={code} /> : <InlineCode>{children}</InlineCode>;
}
