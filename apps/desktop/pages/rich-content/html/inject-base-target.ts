const BASE = '<base target="_top">';

/** Aims the document's links at the window. The sandbox refuses that, so a click that nobody catches goes nowhere. */
export function injectBaseTarget(html: string): string {
  if (/<base\s/i.test(html)) return html;
  const head = /<head(\s[^>]*)?>/i;
  if (head.test(html)) return html.replace(head, `$&${BASE}`);
  const root = /<html(\s[^>]*)?>/i;
  return root.test(html) ? html.replace(root, `$&<head>${BASE}</head>`) : `<head>${BASE}</head>${html}`;
}
