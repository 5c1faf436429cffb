/*
 * Computes the horizontal layout of a sequence diagram and the sizes shared with its drawing code.
 * Heads, messages and notes are turned into minimum distances between pairs of columns, and the
 * columns are then set from left to right as close together as those distances allow.
 */
import type { Size } from '../layout/geometry';
import type { Participant, SequenceDiagram, SequenceNote } from '../parse/sequence-diagram';
import { FONT, measureText, wrapText } from '../svg/text';

export const SELF_LABEL_OFFSET = 38;
export const NOTE_GAP = 12;

export const wrapLabel = (text: string) => wrapText(text, FONT.edgeLabel, 300);

export function headSizeOf({ label }: Participant): Size {
  const { width, height } = measureText(label, FONT.node);
  return { width: Math.max(80, width + 32), height: height + 18 };
}

export function noteSizeOf({ text }: SequenceNote): Size {
  const { width, height } = measureText(wrapLabel(text), FONT.edgeLabel);
  return { width: width + 20, height: height + 14 };
}

/** The x of each lifeline, far enough from the others for every head, message and note between them. */
export function placeColumns({ participants, steps }: SequenceDiagram): Map<string, number> {
  // An unknown id gives -1. Demands that reach left of the first column are filtered out further
  // down.
  const indexOf = (id: string | undefined) => participants.findIndex((participant) => participant.id === id);
  const needs: Array<{ left: number; right: number; distance: number }> = [];
  const need = (a: number, b: number, distance: number) =>
    needs.push({ left: Math.min(a, b), right: Math.max(a, b), distance });

  const headWidths = participants.map((participant) => headSizeOf(participant).width);
  // Half of both heads plus a gap of 32, so neighbours of 80 and 100 stand at least 122 apart. For
  // the first head the left index is -1, and the demand is dropped.
  for (const [index, width] of headWidths.entries())
    need(index - 1, index, (width + (headWidths[index - 1] ?? 0)) / 2 + 32);

  for (const step of steps) {
    if (step.type === 'message') {
      const { width } = measureText(wrapLabel(step.label), FONT.edgeLabel);
      const [from, to] = [indexOf(step.from), indexOf(step.to)];
      // The loop and its label stand to the right of the lifeline, so the next column must make
      // room. After the last participant no column has that index, and the demand has no effect.
      if (from === to) need(from, from + 1, SELF_LABEL_OFFSET + width + NOTE_GAP);
      else need(from, to, width + 32);
    } else if (step.type === 'note' && step.participants.length === 1) {
      const at = indexOf(step.participants[0]);
      // A note placed over a lifeline reaches half its width to both sides; one beside it needs
      // the full width on that side.
      const room = noteSizeOf(step).width / (step.placement === 'over' ? 2 : 1) + 2 * NOTE_GAP;
      if (step.placement !== 'right') need(at - 1, at, room);
      if (step.placement !== 'left') need(at, at + 1, room);
    }
  }

  const columns: number[] = [];
  for (const index of participants.keys()) {
    // `left` is smaller than `right`, so the columns a demand builds on are already set when its
    // turn comes.
    const demands = needs.filter(({ left, right }) => right === index && left >= 0);
    // The strictest demand wins. With columns at 0 and 120, a demand of 122 from the second and
    // one of 300 from the first give max(242, 300) = 300.
    columns.push(Math.max(0, ...demands.map(({ left, distance }) => (columns[left] ?? 0) + distance)));
  }
  return new Map(participants.map(({ id }, index) => [id, columns[index] ?? 0]));
}
