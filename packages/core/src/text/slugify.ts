/**
 * Lowercases the text and turns each run of other characters into one hyphen, with none at the
 * ends: "Hello, World!" gives "hello-world".
 */
export function slugify(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}
