export interface CredentialStoreIssue {
  type: 'file_corrupted' | 'decryption_failed' | 'no_default_credentials';
  /** For the user. */
  message: string;
  /** The technical detail. */
  error?: string;
}

export interface CredentialHealthStatus {
  healthy: boolean;
  issues: CredentialStoreIssue[];
}

/** Whether resetting the credential store repairs the issue. */
export function isRecoverableCredentialStoreIssue(issue: CredentialStoreIssue): boolean {
  return issue.type === 'file_corrupted' || issue.type === 'decryption_failed';
}
