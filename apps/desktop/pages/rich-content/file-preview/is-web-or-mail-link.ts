/** The only links that a previewed document may have opened. */
export function isWebOrMailLink(href: string): boolean {
  return /^(https?:\/\/|mailto:)/i.test(href);
}
