/*
 * Tells the user that the stored credentials cannot be used and offers to clear them; the parent
 * does the clearing and reports its progress back through a prop.
 */
import type { CredentialStoreIssue } from '@ostral/core/account/credential-health';
import { Button } from '../ui/button';

interface CredentialNoticeProps {
  /**
   * Only decryption_failed has its own wording. Any other type that reaches this notice gets the
   * general text about credentials that could not be read.
   */
  issue: CredentialStoreIssue;
  /**
   * Disables the button and changes its label, so a second click cannot start another clearing
   * while one runs.
   */
  clearing: boolean;
  onClear: () => void;
}

export function CredentialNotice({ issue, clearing, onClear }: CredentialNoticeProps) {
  return (
    <section className="rounded-xl border border-info/30 bg-info/5 p-4">
      <h2 className="font-medium">Stored credentials need attention</h2>
      <p className="mt-1 text-muted-foreground">
        {issue.type === 'decryption_failed'
          ? 'Ostral cannot decrypt your saved credentials on this device. Clear the local credential store and sign in again. Other keys have to be entered again, too.'
          : 'Ostral could not read your saved credentials. Clear the local credential store and sign in again. Other keys have to be entered again, too.'}
      </p>
      <Button variant="outline" className="mt-3 w-full" disabled={clearing} onClick={onClear}>
        {clearing ? 'Clearing stored credentials…' : 'Clear stored credentials'}
      </Button>
    </section>
  );
}
