import type { Parent, RootContent, Text } from 'mdast';

/** Many readers take an emoji for one. */
const LETTER = String.raw`(?:[^\s\p{P}\p{S}]|[\u{10000}-\u{10ffff}])`;
const FIRST_LETTER = new RegExp(`^${LETTER}`, 'u');
const LAST_LETTER = new RegExp(`${LETTER}$`, 'u');
const FIRST_SIGNS = /^[\p{P}\p{S}]+/u;
const LAST_SIGNS = /[\p{P}\p{S}]+$/u;

const has = (node: RootContent | undefined, pattern: RegExp) =>
  node?.type === 'text' && pattern.test(node.value);

function takeOut(node: RootContent | undefined, signs: RegExp): Text[] {
  if (node?.type !== 'text') return [];
  const value = signs.exec(node.value)?.[0] ?? '';
  node.value = node.value.replace(signs, '');
  return [{ type: 'text', value }];
}

/** Many readers see no bold words that end with a sign right before a letter, as in "**注意：**请". The signs go outside. */
export function putSignsOutside(parent: Parent): void {
  const nodes = parent.children;
  parent.children = nodes.flatMap((node, index): RootContent[] => {
    if ('children' in node) putSignsOutside(node);
    if (node.type !== 'strong' && node.type !== 'emphasis') return [node];
    const [first, last] = [node.children[0], node.children.at(-1)];
    const touchesLetter =
      (has(first, FIRST_SIGNS) && has(nodes[index - 1], LAST_LETTER)) ||
      (has(last, LAST_SIGNS) && has(nodes[index + 1], FIRST_LETTER));
    return touchesLetter ? [...takeOut(first, FIRST_SIGNS), node, ...takeOut(last, LAST_SIGNS)] : [node];
  });
}
