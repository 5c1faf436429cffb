/*
 * Turns a caught value into one sentence for the page. Validation errors are rephrased from their
 * first issue, a missing file is named without its folder, and other errors speak for themselves;
 * a thrown value that is no `Error` gets the caller's fallback.
 */
import { basename } from 'node:path';
import { textOf } from '@ostral/core/json/loose-values';
import { z } from 'zod';

/** How the validator's own messages begin. Any other was written for the user. */
const VALIDATOR_MESSAGE =
  /^(Invalid (input|option|string|number|key|element|URL|UUID|GUID|ISO)|Too (big|small): |Unrecognized key)/;

/** What a handler tells the page about something it caught. */
export function failureMessage(error: unknown, fallback: string): string {
  // This check comes first because the message of a validation error is a serialized list of
  // issues, not a sentence.
  if (error instanceof z.ZodError) return explainRefusedValue(error);
  if (!(error instanceof Error)) return fallback;
  if (error.message.startsWith('ENOENT: ') && 'path' in error)
    return `“${basename(textOf(error.path))}” is not there. It may have been moved, renamed or deleted.`;
  return error.message;
}

function explainRefusedValue({ issues: [issue] }: z.ZodError): string {
  if (issue && !VALIDATOR_MESSAGE.test(issue.message)) return issue.message;
  // The last string in the path skips array positions: for ['labels', 0] it is 'labels'. An empty
  // path gives 'request'.
  const key = issue?.path.findLast((step) => typeof step === 'string') ?? 'request';
  // Splits camel case into words, so 'workspaceId' is shown as 'The workspace id'.
  const subject = `The ${key.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)}`;
  if (issue?.code === 'too_big' && issue.origin === 'string')
    return `${subject} can have at most ${issue.maximum} characters.`;
  if (issue?.code === 'too_small' && issue.origin === 'string')
    return issue.minimum === 1
      ? `${subject} cannot be empty.`
      : `${subject} needs at least ${issue.minimum} characters.`;
  return `${subject} is missing or not valid.`;
}
