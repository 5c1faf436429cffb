/** Looks that change what a text says: without them, 10⁸ is 108, and what was struck out still holds. */
export const MARKS = {
  s: (text: string) => `~~${text}~~`,
  sup: (text: string) => `<sup>${text}</sup>`,
  sub: (text: string) => `<sub>${text}</sub>`,
  u: (text: string) => `<u>${text}</u>`,
  mark: (text: string) => `<mark>${text}</mark>`,
};

export type MarkName = keyof typeof MARKS;
export const MARK_NAMES = Object.keys(MARKS) as MarkName[];

/** `looks` tells how the properties of some text show each mark. */
export function markText(text: string, properties: string, looks: Partial<Record<MarkName, RegExp>>): string {
  const names = MARK_NAMES.filter((name) => text && looks[name]?.test(properties));
  return names.reduce((marked, name) => MARKS[name](marked), text);
}
