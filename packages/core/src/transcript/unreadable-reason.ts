/** Why the agent gets an attached file without a text that it can read. */
export type UnreadableReason = 'password' | 'too_large' | 'no_text' | 'failed';

/** Each goes on from the file's name. */
export const UNREADABLE_REASONS: Record<UnreadableReason, string> = {
  password: 'is protected by a password',
  too_large: 'is too large to be turned into text',
  no_text: 'holds no text, or one in an unknown encoding',
  failed: 'could not be turned into text',
};
