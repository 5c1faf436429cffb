/*
 * Draws the rows of the quick panel's list: errors, suggestions, the heading and the sessions.
 * They hold no state of their own; the panel passes in the data and what a click does. One set of
 * motion props is shared by them, so they enter and leave alike.
 */
import type { AppSessionSummary, FloatingSpriteSuggestion } from '@ostral/contract/floating-sprite';
import { motion } from 'motion/react';
import {
  BUBBLE_STATES,
  BUBBLE_SURFACE_STYLE,
  bubbleItemVariants,
  bubbleSpring,
} from '../heartbeat/bubble/bubble-motion';
import { cn } from '../ui/cn';
import { StatusDot, WaitingDot } from '../ui/status-dot';
import { formatRelativeAge } from './relative-age';
import { hitArea } from './use-hit-area-reports';

const itemMotion = { ...BUBBLE_STATES, variants: bubbleItemVariants, transition: bubbleSpring };

/** Every colour is opaque: anything at all may lie behind the panel. */
const ITEM = cn(BUBBLE_SURFACE_STYLE, 'max-w-full shrink-0 rounded-xl px-3 py-2 text-left shadow-none');
/**
 * The panel around the list switches pointer events off, and that is inherited: without
 * pointer-events-auto a button here would get neither hover nor click.
 */
const BUTTON = cn(ITEM, 'pointer-events-auto w-full cursor-pointer transition-colors hover:bg-foreground-5');

/**
 * The status role has a screen reader announce the message while the focus stays in the composer.
 */
export function ErrorRow({ message }: { message: string }) {
  return (
    <motion.p
      {...hitArea}
      {...itemMotion}
      role="status"
      className={cn(ITEM, 'pointer-events-auto text-muted-foreground text-xs')}
    >
      {message}
    </motion.p>
  );
}

interface SuggestionCardProps {
  card: FloatingSpriteSuggestion;
  /**
   * True while a task is starting, so that a second card cannot be chosen meanwhile.
   */
  disabled: boolean;
  onChoose(): void;
}

/**
 * An integration's card offers to connect it, any other card to start a task, and the label says
 * which. An empty detail gives neither a tooltip nor a second line. The tint of a connect card is
 * mixed into the background colour instead of being transparent, which keeps the card opaque.
 */
export function SuggestionCard({ card, disabled, onChoose }: SuggestionCardProps) {
  const isIntegration = card.kind === 'integration';
  return (
    <motion.button
      {...hitArea}
      {...itemMotion}
      type="button"
      disabled={disabled}
      title={card.detail || undefined}
      aria-label={isIntegration ? `Connect ${card.integrationName}` : `Start: ${card.title}`}
      className={cn(
        BUTTON,
        'wrap-anywhere disabled:cursor-default disabled:text-muted-foreground',
        isIntegration && 'border-accent/40 bg-[color-mix(in_srgb,var(--accent)_10%,var(--background))]',
      )}
      onClick={onChoose}
    >
      <span className="block font-semibold text-sm">
        {isIntegration && (
          <span className="mr-1.5 rounded bg-accent/20 px-1.5 py-0.5 align-[1px] text-2xs uppercase tracking-wide">
            Connect
          </span>
        )}
        {card.title}
      </span>
      {card.detail && <span className="mt-0.5 block text-muted-foreground text-xs">{card.detail}</span>}
    </motion.button>
  );
}

/**
 * It has no hit area and takes no pointer events, since there is nothing to press. Screen readers
 * skip it, as each row's own label already says that it opens a session. Without an app name it
 * reads just "Open tasks".
 */
export function SessionsHeading({ appName }: { appName: string | undefined }) {
  return (
    <motion.p
      {...itemMotion}
      aria-hidden
      className={cn(
        ITEM,
        'mt-1 truncate rounded-full px-2.5 py-0.5 font-medium text-2xs text-muted-foreground uppercase tracking-wide',
      )}
    >
      Open tasks{appName && ` for ${appName}`}
    </motion.p>
  );
}

/**
 * Waiting for the user outranks working, so only one of those two dots is shown; the unread dot
 * may stand beside either. The age is worked out when the row is drawn.
 */
export function SessionRow({ session, onOpen }: { session: AppSessionSummary; onOpen(): void }) {
  return (
    <motion.button
      {...hitArea}
      {...itemMotion}
      type="button"
      aria-label={`Open session ${session.name ?? session.id}`}
      className={cn(BUTTON, 'flex items-center gap-1.5 py-1.5')}
      onClick={onOpen}
    >
      {session.isWaitingForUser ? (
        <WaitingDot />
      ) : (
        session.runtime.sessionState !== 'idle' && <StatusDot label="Working" className="bg-success" />
      )}
      {session.hasUnread && <StatusDot label="Unread" className="bg-accent" />}
      <span className="flex-1 truncate">{session.name || 'Untitled session'}</span>
      <span className="shrink-0 text-2xs text-muted-foreground">
        {formatRelativeAge(session.lastMessageAt, Date.now())}
      </span>
    </motion.button>
  );
}
