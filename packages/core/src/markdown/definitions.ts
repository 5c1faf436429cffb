/*
 * Resolves references to definitions within a Markdown tree, then shows as text the definitions
 * that nothing used. readReferences replaces link and image references by links and images, and
 * collects the definition nodes it needed. showUnused goes by that set, comparing nodes by
 * identity, so it has to run second and on the same tree.
 */
import type {
  Definition,
  FootnoteDefinition,
  LinkReference,
  Parent,
  PhrasingContent,
  RootContent,
} from 'mdast';
import { joinLines } from './joined-lines';

type AnyDefinition = Definition | FootnoteDefinition;

const isDefinition = (node: RootContent): node is AnyDefinition =>
  node.type === 'definition' || node.type === 'footnoteDefinition';

/**
 * Nested definitions are found too, in document order. With two of the same name, addressOf
 * therefore takes the first, as Markdown does.
 */
const definitionsIn = ({ children }: Parent): AnyDefinition[] =>
  children.flatMap((node) => [
    ...(isDefinition(node) ? [node] : []),
    ...('children' in node ? definitionsIn(node) : []),
  ]);

const textOf = (value: string) => ({ type: 'text' as const, value });

/** "up to 5 [1][2]" names two sources. Markdown would make "up to 5 1" of it, and that 1 would lead to the second. */
function sourcesOf({ children: [words], identifier }: LinkReference): string[] {
  // The Set makes one source of a plain "[1]", whose words and identifier are equal. Words that
  // are not plain text count as '', which fails the test for digits.
  const names = [...new Set([words?.type === 'text' ? words.value : '', identifier])];
  return names.every((name) => /^\d+$/.test(name)) ? names : [];
}

/** Answers the definitions that give words their address, or a footnote its text. */
function readReferences(tree: Parent, definitions: AnyDefinition[]): Set<unknown> {
  const used = new Set<unknown>();
  const addressOf = (name: string) =>
    definitions.find((node): node is Definition => node.type === 'definition' && node.identifier === name);

  function linkTo(name: string, children: PhrasingContent[]): PhrasingContent[] {
    const { url, title } = addressOf(name) ?? {};
    // Without a definition the words stay, just unlinked. An empty url is still an address.
    return url === undefined ? children : [{ type: 'link', url, title, children }];
  }

  function read(node: RootContent): RootContent[] {
    // Children come first, so that an image reference within a link's words is already resolved
    // when `node.children` goes into the new link.
    if ('children' in node) readAll(node);
    if (node.type === 'footnoteReference')
      used.add(
        definitions.find(({ type, identifier }) => type !== 'definition' && identifier === node.identifier),
      );
    if (node.type !== 'linkReference' && node.type !== 'imageReference') return [node];
    const sources = node.type === 'linkReference' ? sourcesOf(node) : [];
    // "[1][2]" becomes the links "[1]" and "[2]". Their definitions are not added to `used`, which
    // keeps the numbered list of sources in sight.
    if (sources.length > 0) return sources.flatMap((source) => linkTo(source, [textOf(`[${source}]`)]));
    const definition = addressOf(node.identifier);
    used.add(definition);
    if (node.type === 'linkReference') return linkTo(node.identifier, node.children);
    return [{ type: 'image', url: definition?.url ?? '', title: definition?.title, alt: node.alt }];
  }

  function readAll(parent: Parent): void {
    parent.children = parent.children.flatMap(read);
  }

  readAll(tree);
  return used;
}

function asWritten(node: AnyDefinition): RootContent[] {
  const label = node.label ?? node.identifier;
  const { position } = node;
  if (node.type === 'definition') {
    const { url, title } = node;
    const address = textOf(url);
    // Other addresses, such as a relative path, are shown as plain text.
    const isLink = /^(?:https?|mailto):/i.test(url);
    const children = [
      textOf(`[${label}]: `),
      isLink ? { type: 'link' as const, url, children: [address] } : address,
      textOf(title ? ` "${title}"` : ''),
    ];
    return [{ type: 'paragraph', children, position }];
  }
  const [first, ...rest] = node.children;
  // A footnote that begins with a paragraph gets its mark in front of those words. One that begins
  // with a list, say, gets a paragraph for the mark alone, and all its children follow.
  const words = first?.type === 'paragraph' ? first.children : [];
  const mark = textOf(`[^${label}]: `);
  return [
    { type: 'paragraph', children: [mark, ...words], position: first?.position },
    ...(words.length > 0 ? rest : node.children),
  ];
}

function showUnused(parent: Parent, used: Set<unknown>): void {
  const children = parent.children.flatMap((node): RootContent[] => {
    if ('children' in node) showUnused(node, used);
    // "[//]: # (words)" is how authors write a comment.
    if (!isDefinition(node) || (node.type === 'definition' && ['', '#'].includes(node.url))) return [node];
    if (!used.has(node)) return asWritten(node);
    if (node.type === 'footnoteDefinition') return [node];
    // A used definition vanishes, but as the only content of a list item it is written out, or an
    // empty point would remain.
    const isWholePoint = parent.type === 'listItem' && parent.children.length === 1;
    return isWholePoint ? asWritten(node) : [];
  });
  parent.children = joinLines(children);
}

/**
 * Words whose address stands elsewhere are the link that they are. Any other definition is text: Markdown would not show
 * a list of sources.
 */
export function withDefinitions() {
  return (tree: Parent) => {
    // Collected before any reference is replaced. The definition nodes themselves stay the same
    // objects, on which the lookup in `used` relies.
    const definitions = definitionsIn(tree);
    if (definitions.length > 0) showUnused(tree, readReferences(tree, definitions));
  };
}
