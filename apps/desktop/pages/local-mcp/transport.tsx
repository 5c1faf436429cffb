/*
 * Gives each transport its wording and its icon.
 */
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { Globe, SquareTerminal } from 'lucide-react';

type Transport = LocalMcpServerEntry['transport'];

export const TRANSPORT_LABELS: Record<Transport, string> = {
  stdio: 'Local command',
  http: 'Hosted HTTP',
  sse: 'Hosted SSE',
};

export function TransportIcon({ transport, className }: { transport: Transport; className?: string }) {
  // Both hosted transports share the globe. The icon is hidden from screen readers, so the label
  // has to carry the meaning.
  const Icon = transport === 'stdio' ? SquareTerminal : Globe;
  return <Icon aria-hidden className={className} />;
}
