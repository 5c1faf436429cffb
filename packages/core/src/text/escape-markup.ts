/** For text between tags. An attribute's value needs `escapeHtml` or `escapeXml`. */
export function escapeTagText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** The text as it was before `escapeTagText`. */
export function unescapeTagText(text: string): string {
  return text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');
}

export function escapeHtml(text: string): string {
  return escapeTagText(text).replaceAll('"', '&quot;').replaceAll("'", '&#39;');
}

export function escapeXml(text: string): string {
  return escapeTagText(text).replaceAll('"', '&quot;').replaceAll("'", '&apos;');
}
