/*
 * Reads a sequence diagram into its participants and a flat list of steps in source order. Each
 * line is tried as a participant, a note, a keyword and finally a message. Participants that are
 * mentioned without a declaration are added on the way. Frames are not nested in the result but
 * bracketed by "open" and "close" steps, and `open` tracks which "end" belongs to what.
 */
import { normalizeBrTags, splitKeyword } from './source';

export interface Participant {
  id: string;
  label: string;
  isActor: boolean;
}

export interface SequenceMessage {
  type: 'message';
  from: string;
  to: string;
  label: string;
  lineStyle: 'solid' | 'dashed';
  arrowHead: 'filled' | 'open';
}

export interface SequenceNote {
  type: 'note';
  placement: 'left' | 'right' | 'over';
  participants: string[];
  text: string;
}

export type SequenceStep =
  | SequenceMessage
  | SequenceNote
  | { type: 'activate' | 'deactivate'; participant: string }
  | { type: 'open' | 'divide'; keyword: string; label: string }
  | { type: 'close' };

export interface SequenceDiagram {
  participants: Participant[];
  steps: SequenceStep[];
}

/**
 * An "x" or ")" counts as an arrow head unless a ">" follows before the colon. That way
 * "a-xray->>B" is not cut at "-x", and its sender is "a-xray".
 */
const MESSAGE =
  /^([^:<>]+?)\s*(?:<<)?(--?)(>>|>|x(?![^:]*>)|\)(?![^:]*>))\s*([+-]?)\s*([^:]+?)\s*(?::(.*))?$/;
const NOTE = /^note\s+(left|right|over)(?:\s+of)?\s+([^:]+):(.*)$/i;
const PARTICIPANT = /^(?:create\s+)?(participant|actor)\s+(.+?)(?:\s+as\s+(.+))?$/;
const FRAMES = new Set(['loop', 'alt', 'opt', 'par', 'critical', 'break']);
const DIVIDERS = new Set(['else', 'and', 'option']);
/** These also close with "end", but only colour what they hold. */
const BACKDROPS = new Set(['rect', 'box']);

export function parseSequenceDiagram([, ...statements]: string[]): SequenceDiagram {
  const participants = new Map<string, Participant>();
  const steps: SequenceStep[] = [];
  // Backdrops are held here too, though they yield no step. Without them, the "end" of a "rect"
  // inside a "loop" would close the loop.
  const open: string[] = [];
  let messageNumber: number | undefined;

  function mention(id: string): string {
    if (!participants.has(id)) participants.set(id, { id, label: id, isActor: false });
    return id;
  }

  function readMessage(line: string): void {
    const [, from, dashes, head, activation, to, text = ''] = MESSAGE.exec(line) ?? [];
    if (!from || !to) return;
    // Numbering starts with the message after "autonumber": the counter goes from 0 to 1 and the
    // label begins with "1. ". Earlier messages stay unnumbered.
    const number = messageNumber === undefined ? '' : `${++messageNumber}. `;
    steps.push({
      type: 'message',
      from: mention(from),
      to: mention(to),
      label: number + normalizeBrTags(text.trim()),
      lineStyle: dashes === '--' ? 'dashed' : 'solid',
      arrowHead: head === '>>' ? 'filled' : 'open',
    });
    // The mark stands before the receiver, but "+" activates the receiver while "-" ends the
    // activation of the sender. In "A-->>-U" it is A that is deactivated.
    if (activation === '+') steps.push({ type: 'activate', participant: to });
    if (activation === '-') steps.push({ type: 'deactivate', participant: from });
  }

  for (const line of statements) {
    const [keyword, rest] = splitKeyword(line);
    const [, role, id, alias] = PARTICIPANT.exec(line) ?? [];
    const [, side, over, noteText = ''] = NOTE.exec(line) ?? [];

    if (id) {
      // A declaration after the first mention updates label and role, but the participant keeps
      // its place in the map and so in the result.
      participants.set(id, { id, label: normalizeBrTags(alias ?? id), isActor: role === 'actor' });
    } else if (side && over) {
      steps.push({
        type: 'note',
        placement: (['left', 'right'] as const).find((name) => name === side.toLowerCase()) ?? 'over',
        participants: over.split(',').map((name) => mention(name.trim())),
        text: normalizeBrTags(noteText.trim()),
      });
    } else if (keyword === 'autonumber') {
      messageNumber = 0;
    } else if (keyword === 'activate' || keyword === 'deactivate') {
      steps.push({ type: keyword, participant: mention(rest) });
    } else if (FRAMES.has(keyword) || BACKDROPS.has(keyword)) {
      open.push(keyword);
      if (FRAMES.has(keyword)) steps.push({ type: 'open', keyword, label: normalizeBrTags(rest) });
    } else if (DIVIDERS.has(keyword)) {
      // A divider is passed on even when no frame is open, so users of the steps must cope with
      // that.
      steps.push({ type: 'divide', keyword, label: normalizeBrTags(rest) });
    } else if (line === 'end') {
      if (FRAMES.has(open.pop() ?? '')) steps.push({ type: 'close' });
    } else {
      readMessage(line);
    }
  }
  // Frames still open at the end of the text are closed here, so every "open" step has its
  // "close".
  for (const keyword of open) if (FRAMES.has(keyword)) steps.push({ type: 'close' });

  if (participants.size === 0) throw new Error('The sequence diagram has no participants or messages');
  return { participants: [...participants.values()], steps };
}
