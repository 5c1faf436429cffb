import type { ListItem, Parent } from 'mdast';

const BOX = /^\[[ x]\]$/i;

function fillBox({ children: [line] }: ListItem): void {
  if (line?.type !== 'paragraph' || line.children.length > 1) return;
  const [text] = line.children;
  // Any other text would get a backslash.
  if (text?.type === 'text' && BOX.test(text.value))
    line.children = [{ type: 'html', value: `${text.value} ` }];
}

/** A task that has just been added has no words yet. Markdown takes the box of "- [ ]" for its text. */
export function withEmptyTasks() {
  return function findTasks(parent: Parent): void {
    for (const node of parent.children) {
      if (node.type === 'list' && !node.ordered) node.children.forEach(fillBox);
      if ('children' in node) findTasks(node);
    }
  };
}
