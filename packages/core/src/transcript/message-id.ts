const RANDOM_LENGTH = 6;

/** An id for a row, a turn or anything else short-lived that the application mints itself. */
export function generateMessageId(): string {
  const random = Math.floor(Math.random() * 36 ** RANDOM_LENGTH).toString(36);
  return `msg-${Date.now()}-${random.padStart(RANDOM_LENGTH, '0')}`;
}
