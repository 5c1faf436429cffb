import {
  type CredentialStoreIssue,
  isRecoverableCredentialStoreIssue,
} from '@ostral/core/account/credential-health';
import { TriangleAlert } from 'lucide-react';
import { resetCredentialStore, useCredentialHealthIssues } from '../../stores/app/account-actions';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { Button } from '../../ui/button';
import { InfoBox } from '../../ui/info-box';

const ISSUE_TEXTS: Partial<Record<CredentialStoreIssue['type'], string>> = {
  file_corrupted:
    'Ostral could not read your saved credentials. Clear the local credential store and sign in again. Other keys have to be entered again, too.',
  decryption_failed:
    'Ostral cannot decrypt your saved credentials on this device. Clear the local credential store and sign in again. Other keys have to be entered again, too.',
  no_default_credentials: 'No credentials found for your default connection.',
};

function clearStoredCredentials(): void {
  resetCredentialStore().catch((error: unknown) =>
    reportActionFailure(
      'Failed to clear stored credentials from AI settings',
      'credential_store_reset_failed',
      error,
      'Failed to clear stored credentials',
    ),
  );
}

export function CredentialHealthNotice({ onReauthenticate }: { onReauthenticate: () => void }) {
  const [issue] = useCredentialHealthIssues();
  if (!issue) return null;
  const needsReset = isRecoverableCredentialStoreIssue(issue);
  return (
    <InfoBox role="alert" variant="warning" icon={<TriangleAlert />}>
      <div className="flex items-center justify-between gap-4">
        <div>
          <h3 className="font-medium">Credential Issue Detected</h3>
          <p>{ISSUE_TEXTS[issue.type] ?? (issue.message || 'Credential issue detected.')}</p>
        </div>
        <Button
          variant="outline"
          size="sm"
          className="text-foreground"
          onClick={needsReset ? clearStoredCredentials : onReauthenticate}
        >
          {needsReset ? 'Clear stored credentials' : 'Re-authenticate'}
        </Button>
      </div>
    </InfoBox>
  );
}
