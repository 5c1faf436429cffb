import type { Node } from '@tiptap/pm/model';
import { type Editor, useEditorState } from '@tiptap/react';

/** Where the links lead, with their titles. One that was written bare says so itself. */
export function findLinkTargets(doc: Node): string[] {
  const targets = new Set<string>();
  doc.descendants(({ text = '', marks }) => {
    for (const { type, attrs } of marks) {
      if (type.name !== 'link') continue;
      const { href, title } = attrs;
      if (title) targets.add(`${href} "${title}"`);
      else if (![text, `mailto:${text}`, `http://${text}`].includes(href)) targets.add(href);
    }
  });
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
