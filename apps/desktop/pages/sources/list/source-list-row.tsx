/*
 * Renders one connected account as a row that opens its page. Disconnect and reconnect are offered
 * both in a dropdown and in a right-click menu, and reconnect also as a button in the row when it
 * applies. The integration inside the entry already carries the account's own state and label, so
 * the badge and the reconnect test speak of this account and not of the app as a whole.
 */
import { sourceNeedsReconnect } from '@ostral/core/integrations/integration';
import { Ellipsis } from 'lucide-react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { ContextMenu, ContextMenuPanel, ContextMenuTrigger } from '../../ui/context-menu';
import { DropdownMenu, DropdownPanel, DropdownTrigger } from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { ConnectedAppMenuItems } from '../connected-app-menu-items';
import { type BadgeTone, integrationStatusBadge } from '../integration-status';
import { SourceIcon } from '../source-icon';
import type { SourceListEntry } from './source-groups';

/**
 * The Record type demands a class string for each tone, so adding a tone to BadgeTone fails to
 * compile until it is styled here.
 */
const BADGE_TONES: Record<BadgeTone, string> = {
  destructive: 'border border-destructive/30 bg-destructive/8 text-destructive-text',
  warning: 'border border-info/30 bg-info/10 text-info-text',
  neutral: 'border text-muted-foreground',
  muted: 'bg-foreground/5 text-muted-foreground',
};

interface SourceListRowProps {
  entry: SourceListEntry;
  selected: boolean;
  /**
   * Receives the entry's display slug and not the app's id, so two accounts of one app open
   * different pages.
   */
  onOpen(key: string): void;
  /**
   * Identifies the account by its index, whereas onReconnect takes the account's id.
   */
  onDisconnect(slug: string, accountIndex: number): void;
  onReconnect(slug: string, sourceId: string): void;
}

export function SourceListRow({ entry, selected, onOpen, onDisconnect, onReconnect }: SourceListRowProps) {
  // An app that lists no accounts comes with index 0 and no sourceId.
  const { key, integration, accountIndex, sourceId } = entry;
  const { id, name, icon, status, accountLabel } = integration;
  // Undefined for a connected account, among others; the second line then shows just the account
  // label.
  const badge = integrationStatusBadge(status);
  // Built once and spread into both menus, so they offer the same entries. Reconnect needs an
  // account id as well as a source that asks for it. Where either is lacking it is undefined,
  // which removes the menu entry, its separator and the button in the row.
  const actions = {
    onDelete: () => onDisconnect(id, accountIndex),
    onReconnect: sourceId && sourceNeedsReconnect(integration) ? () => onReconnect(id, sourceId) : undefined,
  };
  // The list item itself is the right-click area, with no wrapper between it and its list. The
  // open button and the actions are siblings because buttons cannot be nested. The dropdown's
  // button is hidden by opacity only, so the keyboard can still reach it, and it stays visible
  // while either menu is open.
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <li
          className={cn(
            'group flex items-center gap-1 rounded-lg pr-1.5',
            selected ? 'bg-foreground/8' : 'hover:bg-foreground/5 data-[state=open]:bg-foreground/5',
          )}
        >
          <button
            type="button"
            aria-current={selected}
            className="focus-ring flex min-w-0 flex-1 items-center gap-2.5 rounded-lg px-2 py-2 text-left"
            onClick={() => onOpen(key)}
          >
            <SourceIcon name={name} icon={icon} dimmed={status !== 'connected'} />
            <span className="min-w-0">
              <span className="block truncate font-medium">{name}</span>
              <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
                {badge && (
                  <span
                    title={badge.label}
                    className={cn('shrink-0 rounded-sm px-1 text-2xs', BADGE_TONES[badge.tone])}
                  >
                    {badge.label}
                  </span>
                )}
                {accountLabel && <span className="truncate">{accountLabel}</span>}
              </span>
            </span>
          </button>
          {actions.onReconnect && (
            <Button
              variant="outline"
              size="xs"
              aria-label={`Reconnect ${name}`}
              onClick={actions.onReconnect}
            >
              Reconnect
            </Button>
          )}
          <DropdownMenu>
            <DropdownTrigger asChild>
              <IconButton
                label={`Open actions for ${name}`}
                size="sm"
                className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100 group-data-[state=open]:opacity-100"
              >
                <Ellipsis />
              </IconButton>
            </DropdownTrigger>
            <DropdownPanel align="end">
              <ConnectedAppMenuItems menu="dropdown" {...actions} />
            </DropdownPanel>
          </DropdownMenu>
        </li>
      </ContextMenuTrigger>
      <ContextMenuPanel>
        <ConnectedAppMenuItems menu="context" {...actions} />
      </ContextMenuPanel>
    </ContextMenu>
  );
}
