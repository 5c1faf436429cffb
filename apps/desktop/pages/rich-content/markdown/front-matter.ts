import type { Parent } from 'mdast';

const FRONT_MATTER =
  /^---[ \t]*\r?\n(\w[\w-]*:.*\r?\n(?:(?:\w[\w-]*:|[ \t#-]).*\r?\n)*?)---[ \t]*(?:\r?\n|$)/;

/** What a note or a workflow says of itself on its first lines. Markdown would make one long heading of them. */
export function withFrontMatter() {
  return (tree: Parent, file: { toString(): string }) => {
    const [written = '', value = ''] = FRONT_MATTER.exec(String(file)) ?? [];
    if (!written) return;
    const text = tree.children.filter(({ position }) => Number(position?.start.offset) >= written.length);
    tree.children = [{ type: 'code', lang: 'yaml', value: value.trimEnd() }, ...text];
  };
}
