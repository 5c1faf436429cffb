import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useSessionActionCards } from '../action-cards/use-session-action-cards';
import { useResource } from '../stores/data/data-hooks';
import type { ClientSession } from '../stores/session/reducer/client-session';

/** Newer than the type definitions. */
interface SpeakingDocument extends Document {
  ariaNotify?(text: string, options: { priority: 'high' | 'normal' }): void;
}

const MAX_SPOKEN_LENGTH = 1000;

/** Without the marks of Markdown, which a screen reader would spell out. */
function spoken(text: string): string {
  return text
    .replace(/^(`{3,}|~{3,}).*?(?:^\1|$(?![\s\S]))/gms, '')
    .replace(/[*_#`|>]+/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_SPOKEN_LENGTH);
}

function describeRequest(request: PendingUserActionRequest): string {
  if (request.type === 'ask_user_question')
    return `Question: ${request.request.questions.map(({ question }) => question).join(' ')}`;
  if (request.type === 'permission_request') return 'The agent asks for your permission.';
  return `The agent waits for you: ${request.reason}`;
}

/**
 * Says to a screen reader what has happened in the chat, once for each event. The streaming text itself is not
 * live. Mount it when the transcript has loaded: what is there by then is no news.
 */
export function ChatAnnouncer({ session }: { session: ClientSession }) {
  const cards = useSessionActionCards(session.id);
  const { entries, pendingUserActionRequests, runtime } = session;
  const answer = isAgentActive(runtime.sessionState) ? undefined : findLastAnswer(entries);
  const error = useMemo(() => entries.findLast(isOstralErrorEntry), [entries]);
  const events = new Map<string, () => string>();
  if (answer) events.set(answer.uuid, () => `Reply: ${spoken(visibleSessionEntryText(answer))}`);
  for (const request of pendingUserActionRequests)
    events.set(request.requestId, () => describeRequest(request));
  for (const { id } of cards) events.set(id, () => 'A draft waits for your approval.');

  // Where the browser cannot be told directly, a hidden region is read out when its text changes.
  const [region, setRegion] = useState('');
  function say(text: string, priority: 'high' | 'normal'): void {
    const speaker: SpeakingDocument = document;
    if (speaker.ariaNotify) speaker.ariaNotify(text, { priority });
    else setRegion(text);
  }
  const heard = useRef(new Set([...events.keys(), error?.uuid]));
  const { loaded: areCardsLoaded } = useResource('actionCards');
  const knewCards = useRef(areCardsLoaded);
  useEffect(() => {
    if (areCardsLoaded && !knewCards.current) for (const { id } of cards) heard.current.add(id);
    knewCards.current = areCardsLoaded;
    const isNew = (id: string) => !heard.current.has(id) && heard.current.add(id);
    const texts = [...events].flatMap(([id, text]) => (isNew(id) ? text() : []));
    if (texts.length > 0) say(texts.join(' '), 'normal');
    if (error && isNew(error.uuid)) say(`${error.errorTitle ?? 'Error'}. ${error.message}`, 'high');
  });

  return (
    <p role="status" className="sr-only">
      {region}
    </p>
  );
}
