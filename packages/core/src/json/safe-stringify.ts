/** Compact JSON for diagnostics. Never throws: cycles become "[Circular]" and big integers become text. */
export function safeStringify(value: unknown): string {
  try {
    return JSON.stringify(value) ?? 'null';
  } catch {
    return stringifyWithoutRepeats(value);
  }
}

function stringifyWithoutRepeats(value: unknown): string {
  const seen = new WeakSet<object>();
  try {
    return JSON.stringify(value, (_key, member: unknown) => {
      if (typeof member === 'bigint') return member.toString();
      if (typeof member !== 'object' || member === null) return member;
      if (seen.has(member)) return '[Circular]';
      seen.add(member);
      return member;
    });
  } catch {
    return '"[Unserializable]"';
  }
}
