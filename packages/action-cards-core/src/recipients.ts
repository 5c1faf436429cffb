function splitRecipients(text: string): string[] {
  return text
    .split(/[,;\r\n]/)
    .map((piece) => piece.trim())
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
