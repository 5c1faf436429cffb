/** By session, the names of files that were chosen for its next message and could not be attached. */
const missing = new Map<string, string[]>();

export function noteMissingFile(sessionId: string, name: string): void {
  missing.set(sessionId, [...(missing.get(sessionId) ?? []), name]);
}

/** For the message that goes without them. */
export function takeMissingFiles(sessionId: string): string[] {
  // A chat that was still opening had no id.
  const names = [...(missing.get('') ?? []), ...(missing.get(sessionId) ?? [])];
  missing.delete('');
  missing.delete(sessionId);
  return names;
}
