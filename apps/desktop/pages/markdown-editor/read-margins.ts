/** Pages may name the sides by the direction of the text. */
const SIDES = {
  'margin-top': 'margin-block-start',
  'margin-bottom': 'margin-block-end',
  'padding-top': 'padding-block-start',
  'padding-bottom': 'padding-block-end',
};

function writeSides(style: CSSStyleDeclaration): string {
  const sides = Object.entries(SIDES).map(([side, name]) => {
    const size = style.getPropertyValue(name) || style.getPropertyValue(side);
    return size && `${side}:${size};`;
  });
  return sides.join('');
}

/**
 * Word and the programs of a Mac say in rules how much room their paragraphs have. Here each has it in its own style, of
 * which the rest stays as it is written: a browser would drop what only Word knows.
 */
export function readMargins(page: DocumentFragment): void {
  const sheet = new CSSStyleSheet();
  const rules = [...page.querySelectorAll('style')].map(({ textContent }) => textContent).join('\n');
  sheet.replaceSync(rules.replace(/<!--|-->/g, ''));
  for (const unseen of page.querySelectorAll('style, title')) unseen.remove();
  const styleOf = (line: Element) =>
    (line.getAttribute('style') ?? '').replace(/mso-margin-(top|bottom)-alt:\s*auto/g, 'margin-$1:1em');
  for (const rule of [...sheet.cssRules].reverse()) {
    const sides = rule instanceof CSSStyleRule && writeSides(rule.style);
    if (!sides) continue;
    for (const line of page.querySelectorAll(rule.selectorText))
      line.setAttribute('style', sides + styleOf(line));
  }
  for (const line of page.querySelectorAll<HTMLElement>('[style*="-block"]'))
    line.setAttribute('style', `${styleOf(line)};${writeSides(line.style)}`);
}
