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
  const replaced = `${before.slice(0, -pattern.length - 1)}${sign} `;
  return { text: replaced + text.slice(caret), caret: replaced.length };
}

export function applyInputTransforms(
  text: string,
  caret: number,
  autoCapitalisation: boolean,
): TextWithCaret {
  const capital = text.charAt(0).toUpperCase();
  // Some letters, such as "ß", have no capital of their own. Georgian has capitals for whole words only.
  if (autoCapitalisation && capital.length === 1 && capital !== text[0] && !/\p{sc=Geor}/u.test(capital))
    return { text: capital + text.slice(1), caret };
  return applyTypographicReplacement(text, caret);
}
