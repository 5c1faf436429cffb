/*
 * Shows how far the linking of a phone has come: a spinner, an error with a retry, a QR code with
 * its claim code, or the linked number. PhonePairing takes a tagged state from usePhonePairing and
 * hands its fields to the matching view. The views call back into the hook to resume checking or
 * to disconnect, and the sole state kept here is whether the confirmation dialog is open.
 */
import { useMemo, useState } from 'react';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { encodeQrSymbol, QrCode } from '../../ui/qr-code';
import { Spinner } from '../../ui/spinner';
import { usePhonePairing } from './use-phone-pairing';

function PendingPairing({
  claimCode,
  smsUri,
  paused,
  onResume,
}: {
  claimCode: string;
  smsUri: string;
  paused: boolean;
  onResume: () => void;
}) {
  // Encoding is repeated when the link changes, not on a render caused by pausing. A falsy symbol
  // leaves out the QR code, and the claim code below still lets the user pair by hand.
  const symbol = useMemo(() => encodeQrSymbol(smsUri), [smsUri]);
  return (
    <>
      {symbol && (
        <div className="rounded-xl bg-white p-2">
          <QrCode symbol={symbol} className="size-46" />
        </div>
      )}
      <div>
        <p className="text-muted-foreground">Or text this code to Ostral manually:</p>
        <p className="select-text font-mono font-semibold text-2xl tracking-[0.25em]">{claimCode}</p>
      </div>
      <p role="status" className="flex items-center gap-2 text-muted-foreground">
        {paused ? (
          'Still waiting? We paused auto-checking. Your code is still valid — resume to keep watching.'
        ) : (
          <>
            <Spinner />
            Waiting for your message…
          </>
        )}
      </p>
      {paused && (
        <Button variant="secondary" size="sm" onClick={onResume}>
          Resume checking
        </Button>
      )}
    </>
  );
}

function LinkedNumber({
  handle,
  disconnecting,
  onDisconnect,
}: {
  handle: string;
  disconnecting: boolean;
  onDisconnect: () => void;
}) {
  const [confirming, setConfirming] = useState(false);
  // Both buttons open the same dialog, because switching numbers starts with a disconnect too. The
  // const assertion keeps size as the literal 'sm' rather than a plain string.
  const asksFirst = { size: 'sm', disabled: disconnecting, onClick: () => setConfirming(true) } as const;
  return (
    <>
      <div>
        <p className="text-muted-foreground">Connected</p>
        <p className="font-semibold text-xl">{handle}</p>
      </div>
      <div className="flex gap-2">
        <Button variant="destructive" {...asksFirst}>
          {disconnecting ? 'Disconnecting…' : 'Disconnect'}
        </Button>
        <Button variant="secondary" {...asksFirst}>
          Connect a different number
        </Button>
      </div>
      <ConfirmDialog
        open={confirming}
        onOpenChange={setConfirming}
        title="Disconnect this number?"
        description="You'll need to re-scan the QR code to reconnect. To connect a different number, disconnect first, then scan with the new phone."
        confirmLabel="Disconnect"
        destructive
        onConfirm={() => {
          // The dialog closes before the request runs; progress then shows in the disabled
          // buttons.
          setConfirming(false);
          onDisconnect();
        }}
      />
    </>
  );
}

export function PhonePairing() {
  // The rest object holds disconnecting and onDisconnect, the two props LinkedNumber needs besides
  // the handle.
  const { state, onResume, ...disconnection } = usePhonePairing();
  switch (state.kind) {
    case 'loading':
      return <Spinner className="text-lg text-muted-foreground" />;
    // Retry shares onResume with the paused view, since that callback also checks the status at
    // once.
    case 'error':
      return (
        <>
          <p role="alert" className="text-muted-foreground">
            {state.message}
          </p>
          <Button variant="secondary" size="sm" onClick={onResume}>
            Retry
          </Button>
        </>
      );
    case 'pending':
      return <PendingPairing {...state} onResume={onResume} />;
    case 'connected':
      return <LinkedNumber handle={state.handle} {...disconnection} />;
  }
}
