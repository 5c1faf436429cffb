import type { Node } from '@tiptap/pm/model';
import { Plugin, type Transaction } from '@tiptap/pm/state';

type Alignment = 'left' | 'center' | 'right' | null;

/** Where half of the cells stand or more. Some programs write "left" for all that has no place of its own. */
function findAlignment(cells: Node[]): Alignment {
  const filled = cells.filter(({ textContent }) => textContent.trim());
  const isMost = (side: Alignment) =>
    filled.filter(({ attrs }) => attrs.align === side).length >= Math.max(filled.length, 1) / 2;
  return (['right', 'center'] as const).find(isMost) ?? null;
}

function alignCells(table: Node, position: number, tr: Transaction): void {
  const known: Alignment[] = table.attrs.alignments;
  const rows = table.children.map(({ children }) => children);
  const alignments = rows[0]?.map((_heading, column) => {
    const alignment = known[column];
    return alignment === undefined ? findAlignment(rows.flatMap((cells) => cells[column] ?? [])) : alignment;
  });
  if (alignments && alignments.length > known.length) tr.setNodeAttribute(position, 'alignments', alignments);
  table.descendants((cell, start, _row, column) => {
    const align = alignments?.[column] ?? null;
    if (cell.type.name !== 'tableRow' && cell.attrs.align !== align)
      tr.setNodeAttribute(position + 1 + start, 'align', align);
    return cell.type.name === 'tableRow';
  });
}

/** Markdown aligns whole columns: a new cell stands as its column does, and a pasted column as most of its cells did. */
export const alignColumns = () =>
  new Plugin({
    appendTransaction(transactions, _before, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null;
      doc.descendants((node, position) => {
        if (node.type.name === 'table') alignCells(node, position, tr);
        return !node.isTextblock && node.type.name !== 'table';
      });
      return tr.docChanged ? tr : null;
    },
  });
