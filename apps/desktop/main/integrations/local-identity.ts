/*
 * Finds the label and identifiers of the user's account in an app on this machine. For 'imessage'
 * it runs two system tools through the runner it is given and merges what they print;
 * 'apple-notes' has a fixed answer, and any other slug gives null.
 */
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import type { AccountIdentity } from './connect-api';

const TOOL_TIMEOUT_MS = 5000;
const OWN_PHONES_SCRIPT = 'tell application "Contacts" to get value of every phone of my card';

/**
 * Ten digits get a leading 1, so '(415) 555-0100' becomes '14155550100'. Other lengths keep their
 * digits as they are.
 */
function normalizePhone(text: string): string {
  const digits = text.replace(/\D/g, '');
  return digits.length === 10 ? `1${digits}` : digits;
}

async function resolveImessageIdentity(run: CommandRunner): Promise<AccountIdentity | null> {
  // A non-zero exit code and a rejected run both become an empty string, so one tool can fail
  // without losing what the other found.
  const outputOf = (command: string, args: string[]) =>
    run(command, args, { timeoutMs: TOOL_TIMEOUT_MS }).then(
      ({ exitCode, stdout }) => (exitCode === 0 ? stdout : ''),
      () => '',
    );
  const [accounts, phones] = await Promise.all([
    outputOf('/usr/bin/defaults', ['read', 'MobileMeAccounts', 'Accounts']),
    outputOf('/usr/bin/osascript', ['-e', OWN_PHONES_SCRIPT]),
  ]);
  const appleId = /AccountID\s*=\s*"([^"]+)"/.exec(accounts)?.[1];
  // The length filter drops short numbers such as '911', and also the single empty entry that
  // splitting empty output yields.
  const numbers = phones
    .split(',')
    .map(normalizePhone)
    .filter((number) => number.length >= 10);
  // The Apple ID goes first because the first entry becomes the account label; without one, the
  // first phone number takes that place.
  const selfIdentifiers = appleId ? [appleId, ...numbers] : numbers;
  return selfIdentifiers.length > 0 ? { accountLabel: selfIdentifiers[0], selfIdentifiers } : null;
}

/** Who the user is in an app that lives on this machine, which the backend cannot find out for itself. */
export async function resolveLocalIdentity(
  slug: string,
  run: CommandRunner,
): Promise<AccountIdentity | null> {
  if (slug === 'imessage') return resolveImessageIdentity(run);
  return slug === 'apple-notes' ? { accountLabel: 'Apple Notes', selfIdentifiers: ['apple-notes'] } : null;
}
