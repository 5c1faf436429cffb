/**
 * Validates the colour given to an entity and explains in text what is wrong with it. A string is
 * checked as a system colour, an object field by field as CSS colours, and any other value is
 * refused outright. An empty list of problems means that the colour is valid.
 */
export const SYSTEM_COLOR_NAMES = ['accent', 'info', 'success', 'destructive', 'foreground'] as const;

/**
 * Anchored at both ends, so a blank before or after the colour fails. Hexadecimal colours have 3,
 * 6 or 8 digits, never 4.
 */
const CSS_COLOR_FORMS = [
  /^#([\da-fA-F]{3}|[\da-fA-F]{6}|[\da-fA-F]{8})$/,
  /^oklch\(\s*[\d.]+\s+[\d.]+\s+[\d.]+\s*(\/\s*[\d.]+%?\s*)?\)$/,
  /^rgba?\(\s*\d+\s*,\s*\d+\s*,\s*\d+\s*(,\s*[\d.]+\s*)?\)$/,
  /^hsla?\(\s*\d+\s*,\s*\d+%\s*,\s*\d+%\s*(,\s*[\d.]+\s*)?\)$/,
];

export function isValidSystemColor(text: string): boolean {
  // "foreground/50" gives the name "foreground" and the opacity "50"; without a slash the opacity
  // counts as 100. When nothing matches, `name` is undefined and equals no known name.
  const [, name, opacity = '100'] = /^([a-z]+)(?:\/(\d+))?$/.exec(text) ?? [];
  return SYSTEM_COLOR_NAMES.some((known) => known === name) && Number(opacity) <= 100;
}

export function isValidCSSColor(text: string): boolean {
  return CSS_COLOR_FORMS.some((form) => form.test(text));
}

function customColorProblems(color: object): string[] {
  // Without a text in `light` there is nothing further to check, so this problem is reported
  // alone.
  if (!('light' in color) || typeof color.light !== 'string') {
    return [
      'Custom color object requires a "light" field with a valid CSS color. Example: { "light": "#EF4444", "dark": "#F87171" }. Supported formats: #RGB, #RRGGBB, #RRGGBBAA, oklch(...), rgb(...), hsl(...).',
    ];
  }
  const problems: string[] = [];
  if (!isValidCSSColor(color.light)) {
    problems.push(
      `Invalid "light" color "${color.light}". Supported CSS formats: #RGB, #RRGGBB, #RRGGBBAA, oklch(L C H), rgb(r, g, b), hsl(h, s%, l%). Example: "#EF4444" or "oklch(0.7 0.15 20)".`,
    );
  }
  // Only leaving `dark` out passes: a key that is present with null or undefined is reported.
  if ('dark' in color && !(typeof color.dark === 'string' && isValidCSSColor(color.dark))) {
    // A text goes in as it is, since JSON would add a second pair of quotes.
    const dark = typeof color.dark === 'string' ? color.dark : JSON.stringify(color.dark);
    problems.push(
      `Invalid "dark" color "${dark}". Must be a valid CSS color (same formats as "light"). Omit "dark" entirely to auto-derive from light (+30% brightness).`,
    );
  }
  return problems;
}

/**
 * An entity's colour is a system colour with an optional opacity ("foreground/50"), or CSS colours for `light`
 * and `dark`. Says why the value is neither, in messages for its author.
 */
export function getEntityColorProblems(value: unknown): string[] {
  if (typeof value === 'string') {
    if (isValidSystemColor(value)) return [];
    return [
      `Invalid color "${value}". System colors: ${SYSTEM_COLOR_NAMES.join(', ')} (with optional /opacity 0-100). Examples: "accent", "foreground/50". For custom hex colors use an object: { "light": "#RRGGBB" }. See labels.md for full color format reference.`,
    ];
  }
  // Arrays are objects to `typeof`, so they are excluded here and get the general message below.
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return customColorProblems(value);
  return [
    `Invalid color value (got ${typeof value}). Must be a system color string ("accent", "foreground/50") or a custom color object ({ "light": "#hex", "dark?": "#hex" }). See labels.md for full color format reference.`,
  ];
}
