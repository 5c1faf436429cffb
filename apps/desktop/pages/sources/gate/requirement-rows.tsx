/*
 * Provides the rows of the gate dialog, one kind for a missing system capability and one for a
 * missing app. Both fill the same layout of icon, name, hint and trailing button. They start
 * nothing themselves: the dialog passes in the progress flag and the handlers.
 */
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { ReactNode } from 'react';
import { Button } from '../../ui/button';
import { useAppIdentity } from '../app-identity';
import { integrationStatusLabel } from '../integration-status';
import { SourceIcon } from '../source-icon';
import { SecureConnectionBadge } from './secure-connection-badge';

/**
 * The children are the action at the end of the row. The text column may shrink and truncate, so a
 * long name does not push the button out.
 */
function RequirementRow(props: { icon: ReactNode; name: string; hint: string; children: ReactNode }) {
  return (
    <li className="flex items-center gap-3 px-3 py-2.5">
      {props.icon}
      <div className="min-w-0 flex-1">
        <div className="truncate font-medium">{props.name}</div>
        <div className="truncate text-muted-foreground text-xs">{props.hint}</div>
      </div>
      {props.children}
    </li>
  );
}

/**
 * A capability other than 'full_disk_access' is named by its raw identifier.
 */
export function CapabilityRow({ capability, onGrant }: { capability: string; onGrant(): void }) {
  return (
    <RequirementRow
      icon={<SecureConnectionBadge />}
      name={capability === 'full_disk_access' ? 'Full Disk Access' : capability}
      hint="To read Messages, Notes and Contacts"
    >
      <Button size="sm" onClick={onGrant}>
        Grant Full Disk Access
      </Button>
    </RequirementRow>
  );
}

interface MissingAppRowProps {
  slug: string;
  /**
   * Left out when the integrations have no entry for the slug; the hint then reads "Not
   * installed".
   */
  integration?: IntegrationListItem;
  /**
   * True while a connect for this slug is running, which disables the button so that a second
   * click cannot start another.
   */
  connecting: boolean;
  onConnect(): void;
  /** Given for an app that the catalog does not list, as there is nothing to connect yet. */
  onAdd?: () => void;
}

export function MissingAppRow({ slug, integration, connecting, onConnect, onAdd }: MissingAppRowProps) {
  // Looked up by slug because the integration may be undefined, and the row needs a name even
  // then.
  const { name, icon } = useAppIdentity(slug);
  // Affects the wording alone. Every status but 'auth_required', and a missing integration, reads
  // "Connect".
  const action = integration?.status === 'auth_required' ? 'Reconnect' : 'Connect';
  return (
    <RequirementRow
      icon={<SourceIcon name={name} icon={icon} />}
      name={name}
      hint={integration ? integrationStatusLabel(integration.status) : 'Not installed'}
    >
      {onAdd ? (
        <Button size="sm" variant="outline" onClick={onAdd}>
          How to add it
        </Button>
      ) : (
        <Button size="sm" disabled={connecting} onClick={onConnect}>
          {connecting ? 'Connecting…' : action}
        </Button>
      )}
    </RequirementRow>
  );
}
