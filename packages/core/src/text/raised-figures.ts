const FIGURES = '0123456789+-−n';
const DRAWN: Record<string, string> = { sup: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻ⁿ', sub: '₀₁₂₃₄₅₆₇₈₉₊₋₋ₙ' };

/** Text that stands as "sup" or "sub", in letters that do so by themselves: "m²", "H₂O". Undefined where some have none. */
export function drawFigures(text: string, place: string): string | undefined {
  const drawn = [...text].map((sign) => DRAWN[place]?.charAt(FIGURES.indexOf(sign)));
  return drawn.length > 0 && drawn.every(Boolean) ? drawn.join('') : undefined;
}

/** Of the text in such tags, what can stand so by itself. */
export const withDrawnFigures = (markup: string) =>
  markup.replace(/<(su[bp])>([^<>]+)<\/\1>/g, (written, place, text) => drawFigures(text, place) ?? written);
