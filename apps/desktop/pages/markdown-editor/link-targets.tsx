import type { Node } from '@tiptap/pm/model';
import { type Editor, useEditorState } from '@tiptap/react';

/** Where a text leads, with the link's title. Empty without a link. */
export function linkTargetOf({ marks }: Node): string {
  const { href = '', title } = marks.find(({ type }) => type.name === 'link')?.attrs ?? {};
  return title ? `${href} "${title}"` : href;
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
