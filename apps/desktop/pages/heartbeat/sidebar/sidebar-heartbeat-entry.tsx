/*
 * Draws the companion's row in the sidebar, with the introduction card above it when one is passed
 * as children. It keeps no state: the activation state decides whether the row is live or dimmed,
 * and the activity decides the picture, the dot and the age. The click is taken by a transparent
 * button stretched over the row, so the parts beneath need no handlers. The wrapper also carries
 * the state as data attributes.
 */
import type { ReactNode } from 'react';
import { SessionAge } from '../../session-list/session-age';
import { cn } from '../../ui/cn';
import { NoiseTexture } from '../../ui/noise';
import { SidebarSelectionBar } from '../../ui/sidebar-selection-bar';
import { StatusDot, WaitingDot } from '../../ui/status-dot';
import { CompanionPicture } from '../companion/companion-picture';
import { useSpriteVisual } from '../companion/use-sprite-visual';
import type { HeartbeatActivationState, HeartbeatEntryTutorial } from './entry-state';

interface SidebarHeartbeatEntryProps {
  activationState: HeartbeatActivationState;
  spriteId: string;
  spriteName: string;
  /**
   * `needsUser` outranks `hasUnread`: when both are true, only the waiting dot is shown.
   * `lastMessageAt` is compared with undefined, so a time of 0 would still show an age.
   */
  activity: { isWorkspaceRunning: boolean; needsUser: boolean; hasUnread: boolean; lastMessageAt?: number };
  isSelected: boolean;
  tutorial: HeartbeatEntryTutorial | null;
  /** Absent while the workspace has no heartbeat session. */
  onClick?: () => void;
  /** The tutorial's card. */
  children?: ReactNode;
}

export function SidebarHeartbeatEntry({
  activationState,
  spriteId,
  spriteName,
  activity: { isWorkspaceRunning, needsUser, hasUnread, lastMessageAt },
  isSelected,
  tutorial,
  onClick,
  children,
}: SidebarHeartbeatEntryProps) {
  const isActive = activationState === 'active';
  // `needsUser` is not passed here, so a waiting session shows in the dot and does not by itself
  // change the picture.
  const visual = useSpriteVisual({ hasUnread, isRunning: isWorkspaceRunning });
  // Folds the two idle pictures into one name, so that a switch between them does not look like a
  // change of state in the attributes below.
  const semanticState = visual === 'idle_1' || visual === 'idle_2' ? 'idle' : visual;
  // The three attributes answer different questions. Active, with the introduction showing and the
  // picture at 'idle_2', they read 'apps_connected', 'idle' and 'idle_2'. In 'setup_pending' with
  // the same picture they read 'apps_connected', 'setup_pending' and 'inactive'.
  return (
    <div
      className="shrink-0 px-2 pt-1"
      data-heartbeat-ui-state={tutorial ?? semanticState}
      data-heartbeat-state={isActive ? semanticState : activationState}
      data-heartbeat-visual={isActive ? visual : 'inactive'}
    >
      {children}
      <div
        className={cn(
          'group relative flex h-9 items-center gap-2 rounded-md px-2 text-sm',
          isSelected ? 'bg-foreground/8' : isActive && onClick && 'hover:bg-foreground/5',
          !isActive && 'text-muted-foreground',
        )}
      >
        {(isActive || isSelected) && (
          <NoiseTexture
            opacity={isSelected ? 0.1 : 0.07}
            className={cn('absolute inset-0 rounded-md', !isSelected && 'hidden group-hover:block')}
          />
        )}
        <SidebarSelectionBar isSelected={isActive && isSelected} />
        <CompanionPicture
          spriteId={spriteId}
          visual={visual}
          className={cn(
            'pointer-events-none relative -top-0.5 h-6 w-7 transition-transform duration-150',
            isActive ? 'group-hover:z-local group-hover:scale-120' : 'opacity-70 grayscale-35',
          )}
        />
        <span className="min-w-0 flex-1 truncate font-medium">{spriteName}</span>
        {needsUser ? <WaitingDot /> : hasUnread && <StatusDot label="Unread" className="bg-accent" />}
        {lastMessageAt !== undefined && (
          <span className="whitespace-nowrap text-2xs text-muted-foreground tabular-nums">
            <SessionAge time={lastMessageAt} />
          </span>
        )}
        {/* Laid over the row, because its label would hide the dot and the age from a screen reader. */}
        <button
          type="button"
          aria-label={isActive ? spriteName || 'Heartbeat' : 'Set up Heartbeat'}
          aria-current={isSelected ? 'page' : undefined}
          disabled={!isActive || !onClick}
          className="absolute inset-0 rounded-md enabled:cursor-pointer"
          onClick={onClick}
        />
      </div>
    </div>
  );
}
