const MAX_NAME_LENGTH = 60;
/** A recipient's name, of words and of quotes that can hold anything, and their address. */
const NAMED = /(^|[,;\r\n])((?:"(?:[^"\\]|\\.)*"|[^",;\r\n<])+)<([^<>]*)>/gs;
/** Also those that a screen draws as blanks. */
const BLANKS = /[\s\u2800]+/g;

/** An address in somebody's name would pass for theirs, and a long name would push their own out of sight. */
function dropMisleadingNames(text: string): string {
  return text.replace(NAMED, (named: string, before: string, name: string, address: string) =>
    name.includes('@') || name.trim().length > MAX_NAME_LENGTH ? `${before}<${address}>` : named,
  );
}

function splitRecipients(text: string): string[] {
  return dropMisleadingNames(text)
    .split(/[,;\r\n]/)
    .map((piece) => piece.replace(BLANKS, ' ').trim())
    .filter(Boolean);
}

/** Takes off what an agent or a paste wraps an address in: a Markdown link, "mailto:", angle brackets. */
function normalizeRecipientToken(token: string): string {
  const trimmed = token.trim();
  const target = /^\[[^\]]*\]\(([^)]*)\)$/.exec(trimmed)?.[1]?.trim() || trimmed;
  const address = target.replace(/^mailto:/i, '').trim();
  return /^<([^<>]*)>$/.exec(address)?.[1]?.trim() ?? address;
}

export function parseNormalizedRecipients(text: string): string[] {
  return splitRecipients(text).map(normalizeRecipientToken).filter(Boolean);
}

/** As they are shown and leave. */
export function normalizeRecipients(text: string): string {
  return parseNormalizedRecipients(text).join(', ');
}
