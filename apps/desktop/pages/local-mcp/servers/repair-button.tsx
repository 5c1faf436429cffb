/*
 * Offers one repair for a server and picks it in a fixed order: connect the account, else enter a
 * key, else start a repair chat. It renders nothing when the row allows none of them.
 */
import { KeyRound, RefreshCw } from 'lucide-react';
import { Button } from '../../ui/button';
import { usePending } from '../use-pending';
import type { ServerRowProps } from './server-actions';

/** The one step that may get a server working. In the detail, a key that is stored is also verified. */
export function RepairButton({ row, actions, inDetail = false }: ServerRowProps & { inDetail?: boolean }) {
  const { server, rawStatus, offersAccountConnection, canRepair, slotToAdd } = row;
  const [pending, track] = usePending();
  if (!offersAccountConnection && !canRepair) return null;

  // Entering a key is not tracked as pending, since it only hands over to captureCredential.
  // canRepair implies a rawStatus, so the last branch has one.
  function repair() {
    if (offersAccountConnection) void track(actions.connectAccount(server));
    else if (slotToAdd) actions.captureCredential({ server, slot: slotToAdd, verifyConnection: inDetail });
    else if (rawStatus) void track(actions.reconnect(server, rawStatus));
  }

  // With a slot to add, the list says "Add key" and the detail "Reconnect", both with the key
  // icon.
  function label() {
    if (offersAccountConnection) return 'Connect account';
    if (inDetail) return 'Reconnect';
    return slotToAdd ? 'Add key' : 'Fix';
  }

  const Icon = offersAccountConnection || slotToAdd ? KeyRound : RefreshCw;
  return (
    <Button variant="outline" size="xs" disabled={pending} onClick={repair}>
      <Icon className="size-3.5" />
      {label()}
    </Button>
  );
}
