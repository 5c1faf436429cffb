/*
 * Renders an app that can be connected, with a single button that either starts the connection or
 * cancels the one in progress. The row keeps no state, so the parent's connecting flag decides the
 * spinner, the text and the click together.
 */
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { SourceIcon } from '../source-icon';

interface AvailableSourceRowProps {
  integration: IntegrationListItem;
  connecting: boolean;
  onConnect(slug: string): void;
  onCancel(slug: string): void;
}

export function AvailableSourceRow({
  integration,
  connecting,
  onConnect,
  onCancel,
}: AvailableSourceRowProps) {
  // The app's id is the slug that both callbacks receive.
  const { id, name, icon } = integration;
  // The button's label includes the app's name, as "Connect" alone would sound the same on every
  // row to a screen reader.
  return (
    <li className="group flex items-center gap-2.5 px-2 py-1.5">
      <SourceIcon name={name} icon={icon} dimmed />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      <Button
        variant="outline"
        size="xs"
        aria-label={connecting ? `Cancel connecting ${name}` : `Connect ${name}`}
        onClick={() => (connecting ? onCancel(id) : onConnect(id))}
      >
        {connecting && <Spinner />}
        {connecting ? 'Cancel' : 'Connect'}
      </Button>
    </li>
  );
}
