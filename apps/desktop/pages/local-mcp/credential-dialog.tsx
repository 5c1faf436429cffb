/*
 * Asks for a credential value, stores it through the bridge and, if the request says so, has the
 * connection checked in the same call. Submitting reads the field, stores the value, reloads the
 * servers and then either closes with a toast or stays open with the error. After a failure the
 * next attempt works from the freshly listed server, which is why the dialog needs both the
 * original request and the current list.
 */
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { type FormEvent, useRef, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';
import { appToast } from '../ui/app-toast';
import { Button } from '../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../ui/dialog';
import { Label } from '../ui/label';
import { TextInput } from '../ui/text-input';
import { ErrorLine } from './error-line';
import { Mono } from './facts';
import type { LocalMcpCredentialRequest } from './servers/server-actions';
import { usePending } from './use-pending';

/**
 * A fixed id is enough, because the page renders at most one of these dialogs at a time.
 */
const FIELD_ID = 'custom-mcp-credential-value';

/**
 * Wording for a value that is stored without a check; the other set is used when the connection is
 * verified as well.
 */
const STORING = {
  title: 'Store credential',
  submit: 'Store',
  busy: 'Storing',
  done: 'Connection credential stored',
};
const VERIFYING = {
  title: 'Update credential',
  submit: 'Update and check',
  busy: 'Checking',
  done: 'Connection credential verified',
};

interface CredentialDialogProps {
  workspaceId: string;
  request: LocalMcpCredentialRequest;
  /** The servers as they are listed now. */
  servers: readonly LocalMcpServerEntry[];
  refresh: () => Promise<void>;
  onHelp: (server: LocalMcpServerEntry, slot: string) => Promise<void>;
  onClose: () => void;
}

/** Takes one secret for one slot. The value lives only in the field, never in the page's state. */
export function LocalMcpCredentialDialog({
  workspaceId,
  request,
  servers,
  refresh,
  onHelp,
  onClose,
}: CredentialDialogProps) {
  const { slot, verifyConnection } = request;
  // The input is uncontrolled, so this ref is the one way submit gets at its text.
  const field = useRef<HTMLInputElement>(null);
  const [error, setError] = useState<string | null>(null);
  const [storing, trackStore] = usePending();
  const [startingHelp, trackHelp] = usePending();
  // Either action locks the field and the buttons and makes the dialog ignore requests to close,
  // so it stays until the result is known.
  const busy = storing || startingHelp;
  const texts = verifyConnection ? VERIFYING : STORING;
  // A value that was stored and failed its check has changed the entry, so another try needs the new fingerprint.
  const { scope, key } = request.server;
  // Until something fails, the server from the request is used. Suppose the value is stored under
  // fingerprint A and the check fails: the refresh lists the server with fingerprint B, and the
  // retry sends B. Scope and key are both compared, as the same key may exist in both files, and a
  // row that is gone falls back to the request.
  const server = (error && servers.find((row) => row.scope === scope && row.key === key)) || request.server;

  async function store(value: string) {
    // Clearing the error does not bring back the old fingerprint for this attempt: the function
    // keeps the server of the render that created it.
    setError(null);
    try {
      const entry = { workspaceId, targetScope: scope, key, configFingerprint: server.configFingerprint };
      // The refresh runs after success and failure alike and is awaited, so the list has been
      // reloaded before an error is set or the dialog closes.
      await rpc('localMcp.storeCredential', { ...entry, slot, value, verifyConnection }).finally(refresh);
      appToast.success(texts.done);
      onClose();
    } catch (failure) {
      // The dialog stays open, and the uncontrolled field keeps its text for another try.
      setError(getUserErrorMessage(failure));
    }
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    const value = field.current?.value;
    // An empty value stops here with no request sent; anything else goes out untrimmed. Failures
    // of the request are caught inside store, so the promise can be dropped with void.
    if (value) void trackStore(store(value));
    else setError('Credential value is required');
  }

  return (
    <Dialog open onOpenChange={() => busy || onClose()}>
      <DialogPanel showCloseButton={!busy} className="max-w-md">
        <DialogHeader>
          <DialogTitle>{texts.title}</DialogTitle>
          <DialogDescription>
            {key} / <Mono>{slot}</Mono>
          </DialogDescription>
        </DialogHeader>
        <form className="flex flex-col gap-4" onSubmit={submit}>
          <div className="flex flex-col gap-2">
            <Label htmlFor={FIELD_ID}>Credential value</Label>
            <TextInput
              ref={field}
              id={FIELD_ID}
              type="password"
              autoComplete="off"
              autoFocus
              disabled={busy}
            />
            <Button
              variant="link"
              size="xs"
              className="self-start px-0"
              disabled={busy}
              onClick={() => void trackHelp(onHelp(server, slot))}
            >
              {startingHelp ? 'Starting Ostral help' : 'Need help? Ask Ostral'}
            </Button>
          </div>
          <ErrorLine message={error} />
          <DialogFooter>
            <Button variant="outline" disabled={busy} onClick={onClose}>
              Cancel
            </Button>
            <Button type="submit" disabled={busy}>
              {storing ? texts.busy : texts.submit}
            </Button>
          </DialogFooter>
        </form>
      </DialogPanel>
    </Dialog>
  );
}
