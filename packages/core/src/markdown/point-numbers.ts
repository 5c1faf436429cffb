import { formatCount } from '../text/format-count';
import type { HtmlNode } from './text-direction';

const LINES = ['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
/** The text beside it may speak of "(b) above". */
const FORMATS: Record<string, string> = {
  a: 'lowerLetter',
  A: 'upperLetter',
  i: 'lowerRoman',
  I: 'upperRoman',
};

/** The pages hang a number into the margin, for which they need its length. */
const withLength = (number: string) => ({ style: `--digits:${number.length}` });

function numberPoints({ tagName, properties, children = [] }: HtmlNode): void {
  for (const node of children) numberPoints(node);
  if (tagName !== 'ol') return;
  const { start = 1, type } = properties ?? {};
  let count = Number(start) - 1;
  let number = '';
  for (const item of children.filter((node) => node.tagName === 'li')) {
    count = Number(item.properties?.value ?? count + 1);
    // A task has its box there.
    if (`${item.properties?.className}`.includes('task-list-item')) continue;
    number = formatCount(count, FORMATS[`${type}`] ?? 'decimal');
    const first = item.children?.find((node) => node.tagName || node.value?.trim());
    const line = first && LINES.includes(first.tagName ?? '') ? first : item;
    const mark = { className: 'point-number', ...withLength(number) };
    const text = [{ type: 'text', value: `${number}.\u00a0` }];
    line.children = [
      { type: 'element', tagName: 'span', properties: mark, children: text },
      ...(line.children ?? []),
    ];
  }
  Object.assign(properties ?? {}, withLength(number));
}

/**
 * The numbers of a list become words of its points, as in "12. Januar: Ski". Nobody could select, copy or find those that
 * the browser draws beside them.
 */
export function withNumbersAsText() {
  return numberPoints;
}
