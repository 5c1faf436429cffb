import type { Node } from '@tiptap/pm/model';
import { type Editor, useEditorState } from '@tiptap/react';

/** Whether a link's text is its address. The browser copies "www.a.example" with a stroke at its end. */
export const isBareLink = (text: string, href: string) =>
  [text, `mailto:${text}`, `http://${text}`].some((address) => address === href || `${address}/` === href);

/** Where a text leads, with the link's title. Empty without a link, and for one that was written bare, which says so itself. */
export function linkTargetOf({ text = '', marks }: Node): string {
  const { href, title } = marks.find(({ type }) => type.name === 'link')?.attrs ?? {};
  if (title) return `${href} "${title}"`;
  return href && !isBareLink(text, href) ? href : '';
}

function findLinkTargets(doc: Node): string[] {
  const targets = new Set<string>();
  doc.descendants((node) => void targets.add(linkTargetOf(node)));
  return [...targets].filter(Boolean);
}

/** The document shows only the text of a link, but whoever gets it also gets the address and the title. */
export function LinkTargets({ editor }: { editor: Editor }) {
  const targets = useEditorState({ editor, selector: () => findLinkTargets(editor.state.doc) });
  if (targets.length === 0) return null;
  return (
    <p className="wrap-anywhere px-3 pb-2 text-muted-foreground text-xs">Links to {targets.join(', ')}</p>
  );
}
