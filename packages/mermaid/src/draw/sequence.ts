/*
 * Draws a sequence diagram from top to bottom. `placeColumns` fixes the x of the lifelines, then a
 * `Timeline` takes the steps in order, moving its `y` down and collecting markup and extents as it
 * goes. Activations and frames stay open on lists until a later step closes them. Lifelines are
 * drawn after the steps, because their length depends on the final `y`, yet they come first in the
 * output.
 */
import { type Box, boundsOf, boxAround, centerOf } from '../layout/geometry';
import type {
  Participant,
  SequenceDiagram,
  SequenceMessage,
  SequenceNote,
  SequenceStep,
} from '../parse/sequence-diagram';
import type { Drawing } from '../svg/document';
import { element, pointList } from '../svg/element';
import { SEQUENCE_MARKERS } from '../svg/markers';
import { COLOR, CONNECTOR, SURFACE } from '../svg/palette';
import { drawText, FONT, measureText } from '../svg/text';
import {
  headSizeOf,
  NOTE_GAP,
  noteSizeOf,
  placeColumns,
  SELF_LABEL_OFFSET,
  wrapLabel,
} from './sequence-columns';

const ROW_GAP = 16;
const FRAME_MARGIN = 14;
const CAPTION_HEIGHT = 22;
const BAR_WIDTH = 8;

interface Frame {
  captions: Array<{ text: string; y: number }>;
  /** Where this frame's contents begin in `extents`. */
  firstExtent: number;
}

/** Draws the steps from top to bottom, keeping the current height and what is still open. */
class Timeline {
  /**
   * Activation bars, kept apart from `parts` because they are finished late but must lie beneath
   * messages and notes.
   */
  readonly behind: string[] = [];
  readonly parts: string[] = [];
  readonly extents: Box[] = [];
  /**
   * A stack: captions go to the innermost open frame, and a close step ends that one.
   */
  private readonly frames: Frame[] = [];
  private readonly activations: Array<{ participant: string; top: number }> = [];
  /**
   * Activations start and end at the height of the latest arrow, not at `y`, which has already
   * moved on to the next row. Before the first message it is the starting height.
   */
  private lastMessageY: number;

  constructor(
    private readonly xOf: (participant: string) => number,
    public y: number,
  ) {
    this.lastMessageY = y;
  }

  add(step: SequenceStep): void {
    if (step.type === 'message') this.addMessage(step);
    else if (step.type === 'note') this.addNote(step);
    else if (step.type === 'activate')
      this.activations.push({ participant: step.participant, top: this.lastMessageY });
    else if (step.type === 'deactivate') this.deactivate(step.participant, this.lastMessageY);
    else if (step.type === 'close') this.closeFrame();
    else if ('keyword' in step) {
      // Only an opening step adds a frame. Other steps with a keyword fall through and add a
      // further caption to the frame that is already open, which `closeFrame` sets off with a
      // divider.
      if (step.type === 'open') this.frames.push({ captions: [], firstExtent: this.extents.length });
      const text = step.label ? `${step.keyword} [${step.label.replaceAll('\n', ' ')}]` : step.keyword;
      this.frames.at(-1)?.captions.push({ text, y: this.y });
      this.y += CAPTION_HEIGHT + 4;
    }
  }

  finish(): void {
    // Goes through a copy, since `deactivate` removes entries from the list. The bars end half a
    // row gap above `y`, that is 8 below the last extent.
    for (const { participant } of this.activations.toReversed())
      this.deactivate(participant, this.y - ROW_GAP / 2);
  }

  private addMessage(message: SequenceMessage): void {
    const [x1, x2] = [this.xOf(message.from), this.xOf(message.to)];
    const isSelf = message.from === message.to;
    const label = wrapLabel(message.label);
    const size = measureText(label, FONT.edgeLabel);
    // An ordinary arrow runs 6 below its label. A self message has its label centred 10 below the
    // start of the loop, so a taller label pushes the loop down: at a height of 60 the shift is
    // 20, and the label's top lands exactly on `this.y`.
    const y = this.y + (isSelf ? Math.max(0, size.height / 2 - 10) : size.height + 6);
    const stroke = {
      ...CONNECTOR,
      'stroke-dasharray': message.lineStyle === 'dashed' ? '6 4' : undefined,
      'marker-end': message.arrowHead === 'filled' ? 'url(#seq-arrow)' : 'url(#seq-arrow-open)',
    };
    const loop = [
      { x: x1, y },
      { x: x1 + 30, y },
      { x: x1 + 30, y: y + 20 },
      { x: x2, y: y + 20 },
    ];
    const body = isSelf
      ? element('polyline', { points: pointList(loop), ...stroke }) +
        drawText(label, { x: x1 + SELF_LABEL_OFFSET, y: y + 10 }, FONT.edgeLabel, 'start')
      : element('line', { x1, y1: y, x2, y2: y, ...stroke }) +
        drawText(label, { x: (x1 + x2) / 2, y: y - 6 - size.height / 2 }, FONT.edgeLabel);
    const attributes = {
      class: 'message',
      'data-from': message.from,
      'data-to': message.to,
      'data-label': message.label,
      'data-line-style': message.lineStyle,
      'data-arrow-head': message.arrowHead,
      'data-self': isSelf,
    };
    // Set before the next step is read, so an activation that follows this message starts at its
    // arrow.
    this.lastMessageY = y;
    this.place(element('g', attributes, body), {
      x: Math.min(x1, x2),
      y: this.y,
      width: isSelf ? SELF_LABEL_OFFSET + size.width : Math.abs(x2 - x1),
      height: isSelf ? Math.max(20, size.height) : y - this.y,
    });
  }

  private addNote(note: SequenceNote): void {
    const span = boundsOf(note.participants.map((id) => ({ x: this.xOf(id), y: 0 })));
    const { height, width: textWidth } = noteSizeOf(note);
    // A note over several participants reaches at least `NOTE_GAP` past the outer lifelines, even
    // when its text is short.
    const width = note.placement === 'over' ? Math.max(textWidth, span.width + 2 * NOTE_GAP) : textWidth;
    const x = {
      left: span.x - NOTE_GAP - width,
      right: span.x + span.width + NOTE_GAP,
      over: centerOf(span).x - width / 2,
    }[note.placement];
    const box = { x, y: this.y, width, height };
    const sheet =
      element('rect', { ...box, rx: 4, fill: COLOR.background }) +
      element('rect', { ...box, rx: 4, ...SURFACE });
    this.place(sheet + drawText(wrapLabel(note.text), centerOf(box), FONT.edgeLabel), box);
  }

  private deactivate(participant: string, bottom: number): void {
    // Searches from the end, so of nested activations of one participant the latest is closed
    // first.
    const index = this.activations.findLastIndex((open) => open.participant === participant);
    // The check on -1 matters: `splice(-1, 1)` would remove the last entry, which belongs to
    // another participant.
    const [closed] = index < 0 ? [] : this.activations.splice(index, 1);
    if (!closed) return;
    const bar = {
      x: this.xOf(participant) - BAR_WIDTH / 2,
      y: closed.top,
      width: BAR_WIDTH,
      height: Math.max(12, bottom - closed.top),
    };
    this.behind.push(element('rect', { ...bar, rx: 2, ...SURFACE }));
  }

  private closeFrame(): void {
    const frame = this.frames.pop();
    if (!frame) return;
    // Covers what was placed since the frame opened. Inner frames add their own boxes to `extents`
    // when they close, so an outer frame ends up 14 wider than them on either side.
    const inner = boundsOf(this.extents.slice(frame.firstExtent));
    const captionWidth = Math.max(...frame.captions.map(({ text }) => measureText(text, FONT.group).width));
    const top = frame.captions[0]?.y ?? this.y;
    // The top is the first caption's height, since the captions already reserve space there. The
    // bottom is the current `y`, one row gap below the last content. The 8 in the width matches
    // the indent of the caption text.
    const box = {
      x: inner.x - FRAME_MARGIN,
      y: top,
      width: Math.max(inner.width, captionWidth + 8) + 2 * FRAME_MARGIN,
      height: this.y - top,
    };
    const captions = frame.captions.map(({ text, y }) => {
      // The first caption sits at the top edge and needs no line; later ones lie lower and get a
      // dashed divider.
      const divider =
        y > top
          ? element('line', {
              x1: box.x,
              y1: y,
              x2: box.x + box.width,
              y2: y,
              stroke: COLOR.border,
              'stroke-dasharray': '3 3',
            })
          : '';
      return divider + drawText(text, { x: inner.x + 8, y: y + CAPTION_HEIGHT / 2 + 1 }, FONT.group, 'start');
    });
    this.place(
      element('rect', { ...box, rx: 6, fill: 'none', stroke: COLOR.border }) + captions.join(''),
      box,
    );
  }

  /**
   * Every finished block passes through here: it records the extent and moves `y` to one row gap
   * below it. An extent at 100 with a height of 30 sets `y` to 146.
   */
  private place(markup: string, extent: Box): void {
    this.parts.push(markup);
    this.extents.push(extent);
    this.y = extent.y + extent.height + ROW_GAP;
  }
}

function drawParticipant({ id, label, isActor }: Participant, head: Box, bottom: number): string {
  const center = centerOf(head);
  return element(
    'g',
    { class: 'participant', 'data-id': id },
    element('line', {
      x1: center.x,
      y1: head.y + head.height,
      x2: center.x,
      y2: bottom,
      stroke: COLOR.border,
      'stroke-dasharray': '2 4',
    }),
    element('rect', { ...head, rx: isActor ? head.height / 2 : 6, ...SURFACE }),
    drawText(label, center, FONT.node),
  );
}

export function drawSequence(diagram: SequenceDiagram): Drawing {
  const columns = placeColumns(diagram);
  // A participant without a column falls back to x 0, where the first lifeline stands.
  const xOf = (id: string) => columns.get(id) ?? 0;
  // Heads are centred on y 0, so those of different heights line up by their middles. The timeline
  // starts below the tallest.
  const headOf = (participant: Participant) =>
    boxAround({ x: xOf(participant.id), y: 0 }, headSizeOf(participant));
  const heads = boundsOf(diagram.participants.map(headOf));

  const timeline = new Timeline(xOf, heads.y + heads.height + ROW_GAP);
  for (const step of diagram.steps) timeline.add(step);
  // Has to run before `behind` is read, or activations left open would get no bar.
  timeline.finish();

  const lifelines = diagram.participants.map((participant) =>
    drawParticipant(participant, headOf(participant), timeline.y),
  );
  // The extra point takes in the lower ends of the lifelines. Lifelines are painted first, then
  // the bars, then messages, notes and frames over both.
  return {
    bounds: boundsOf([heads, ...timeline.extents, { x: 0, y: timeline.y }]),
    markers: SEQUENCE_MARKERS,
    parts: [...lifelines, ...timeline.behind, ...timeline.parts],
  };
}
