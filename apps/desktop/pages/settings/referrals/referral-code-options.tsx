/*
 * Offers a menu for replacing the user's referral code, either with one they type or with a newly
 * generated one. Both paths go through `updateCode`, which makes the call, hands the new code data
 * to the parent through `onChanged` and returns the code for the toast. They differ in how they
 * report failure: the custom path keeps its dialog open and shows the error at the field, while
 * regenerating has closed its dialog by then and uses a toast.
 */
import type { ReferralCode } from '@ostral/contract/rpc/referrals';
import { Ellipsis, Pencil, RefreshCw } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { IpcCallError } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../../ui/dialog';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { SettingsInput } from '../../ui/settings/settings-fields';
import { useLatest } from '../../ui/use-latest';

/**
 * The maximum is enforced by the input's `maxLength`, the minimum by `canSave`.
 */
const CODE_LENGTH = { min: 4, max: 10 };
const WARNING =
  "Your current code will stop working immediately. Anyone who has your old link or code won't be able to use it.";

/**
 * Gives the message of an `IpcCallError`, and an empty string for other errors, so that callers
 * can put their own fallback after `||`.
 */
function refusalOf(error: unknown): string {
  return error instanceof IpcCallError ? error.message : '';
}

export function ReferralCodeOptions({ onChanged }: { onChanged: (codeData: ReferralCode) => void }) {
  /** The customise dialog's field; null while the dialog is closed. */
  const [vanity, setVanity] = useState<{ input: string; error?: string } | null>(null);
  // Separate from `updating`: this one is about the dialog being open, the other about a call in
  // progress.
  const [confirmingRegenerate, setConfirmingRegenerate] = useState(false);
  const [updating, setUpdating] = useState(false);
  // `saveCustomCode` needs the field as it is after its await; the `vanity` it closes over is the
  // one from the render in which the form was submitted.
  const latestVanity = useLatest(vanity);
  // Length is measured after trimming, so spaces don't count: " Tea1 " becomes "tea1", which has 4
  // characters and can be saved, while "tea " has 3 and cannot.
  const customCode = vanity?.input.trim().toLowerCase() ?? '';
  const canSave = customCode.length >= CODE_LENGTH.min && !updating;

  // Called without a code, it asks for a generated one. The result is in upper case for display;
  // `onChanged` gets the data as it was received.
  async function updateCode(code?: string): Promise<string> {
    setUpdating(true);
    // `finally` releases the buttons on failure too, and still passes the rejection on to the
    // caller, so `onChanged` runs for a successful update alone.
    const codeData = await rpc('referrals.updateCode', { code }).finally(() => setUpdating(false));
    onChanged(codeData);
    return codeData.code.toUpperCase();
  }

  async function saveCustomCode(event: FormEvent): Promise<void> {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    try {
      appToast(`Referral code set to ${await updateCode(customCode)}`);
      setVanity(null);
    } catch (thrown) {
      const error = refusalOf(thrown) || 'Failed to set custom code';
      // While the dialog is open, the error joins whatever the field holds now, and the next
      // keystroke removes it because `onChange` stores the input alone. If the user closed the
      // dialog during the call, writing to the state would open it again, so a toast carries the
      // error instead.
      if (latestVanity.current) setVanity({ ...latestVanity.current, error });
      else appToast.error(error);
    }
  }

  // Closes the confirmation before the call starts, so both outcomes are reported as toasts.
  function regenerate(): void {
    setConfirmingRegenerate(false);
    updateCode().then(
      (code) => appToast(`Referral code regenerated: ${code}`),
      (error: unknown) => appToast.error(refusalOf(error) || 'Failed to regenerate code'),
    );
  }

  return (
    <>
      <DropdownMenu>
        <DropdownTrigger asChild>
          <IconButton label="Code options" size="sm">
            <Ellipsis />
          </IconButton>
        </DropdownTrigger>
        <DropdownPanel align="start">
          <DropdownItem onSelect={() => setVanity({ input: '' })}>
            <Pencil />
            Customize
          </DropdownItem>
          <DropdownItem disabled={updating} onSelect={() => setConfirmingRegenerate(true)}>
            <RefreshCw />
            Regenerate
          </DropdownItem>
        </DropdownPanel>
      </DropdownMenu>
      <ConfirmDialog
        open={confirmingRegenerate}
        onOpenChange={setConfirmingRegenerate}
        title="Regenerate referral code?"
        description={WARNING}
        confirmLabel="Regenerate"
        destructive
        confirmDisabled={updating}
        onConfirm={regenerate}
      />
      <Dialog open={vanity !== null} onOpenChange={() => setVanity(null)}>
        <DialogPanel showCloseButton={false} className="max-w-105">
          <DialogHeader>
            <DialogTitle>Customize referral code</DialogTitle>
            <DialogDescription>{WARNING}</DialogDescription>
          </DialogHeader>
          <form onSubmit={(event) => void saveCustomCode(event)}>
            <SettingsInput
              aria-label="Custom code"
              placeholder="Custom code (4-10 chars)"
              className="pt-0"
              maxLength={CODE_LENGTH.max}
              value={vanity?.input ?? ''}
              error={vanity?.error}
              onChange={(input) => setVanity({ input })}
            />
            <DialogFooter>
              <Button variant="outline" onClick={() => setVanity(null)}>
                Cancel
              </Button>
              <Button type="submit" disabled={!canSave}>
                Save
              </Button>
            </DialogFooter>
          </form>
        </DialogPanel>
      </Dialog>
    </>
  );
}
