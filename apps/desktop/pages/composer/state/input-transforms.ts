/** The longer patterns come first, since they end in shorter ones. */
const TYPOGRAPHIC_SIGNS = [
  ['<=>', '⇔'],
  ['<->', '↔'],
  ['...', '…'],
  ['->', '→'],
  ['<-', '←'],
  ['=>', '⇒'],
  ['--', '–'],
  ['!=', '≠'],
] as const;

/** In a line that runs to the left, the browser turns round "->", but no sign for an arrow. */
const keepsArrow = (before: string, sign: string) =>
  /[→←⇒]/.test(sign) && /[\p{sc=Arab}\p{sc=Hebr}].*$/u.test(before);

interface TextWithCaret {
  text: string;
  caret: number;
}

function endsInsideCode(text: string): boolean {
  const aroundFences = text.split('```');
  return aroundFences.length % 2 === 0 || aroundFences.join('').split('`').length % 2 === 0;
}

function applyTypographicReplacement(text: string, caret: number): TextWithCaret {
  const before = text.slice(0, caret);
  const rule = TYPOGRAPHIC_SIGNS.find(([pattern]) => before.endsWith(`${pattern} `));
  if (!rule || endsInsideCode(before)) return { text, caret };
  const [pattern, sign] = rule;
  if (keepsArrow(before, sign)) return { text, caret };
  const replaced = `${before.slice(0, -pattern.length - 1)}${sign} `;
  return { text: replaced + text.slice(caret), caret: replaced.length };
}

export function applyInputTransforms(
  text: string,
  caret: number,
  autoCapitalisation: boolean,
): TextWithCaret {
  // In Turkish, the capital of "i" is "İ".
  const capital = text.charAt(0).toLocaleUpperCase(navigator.language);
  // Some letters, such as "ß", have no capital of their own. Georgian has capitals for whole words only.
  if (autoCapitalisation && capital.length === 1 && capital !== text[0] && !/\p{sc=Geor}/u.test(capital))
    return { text: capital + text.slice(1), caret };
  return applyTypographicReplacement(text, caret);
}
