/** Pages may name the sides by the direction of the text. */
const SIDES = {
  'margin-top': 'margin-block-start',
  'margin-bottom': 'margin-block-end',
  'padding-top': 'padding-block-start',
  'padding-bottom': 'padding-block-end',
};

const writeSides = (style: CSSStyleDeclaration) =>
  Object.entries(SIDES)
    .map(([side, name]) => `${side}:${style.getPropertyValue(name) || style.getPropertyValue(side)};`)
    .join('');

/**
 * Word and the programs of a Mac say in rules what their paragraphs and words look like. Here each has that in its own style,
 * of which the rest stays as it is written: a browser would drop what only Word knows.
 */
export function readRules(page: DocumentFragment): void {
  const sheet = new CSSStyleSheet();
  const rules = [...page.querySelectorAll('style')].map(({ textContent }) => textContent).join('\n');
  sheet.replaceSync(rules.replace(/<!--|-->/g, ''));
  for (const unseen of page.querySelectorAll('style, title')) unseen.remove();
  const styleOf = (element: Element) =>
    (element.getAttribute('style') ?? '').replace(/mso-margin-(top|bottom)-alt:\s*auto/g, 'margin-$1:1em');
  for (const rule of [...sheet.cssRules].reverse())
    if (rule instanceof CSSStyleRule)
      for (const element of page.querySelectorAll(rule.selectorText))
        element.setAttribute('style', `${rule.style.cssText};${styleOf(element)}`);
  for (const element of page.querySelectorAll<HTMLElement>('[style*="-block"]'))
    element.setAttribute('style', `${styleOf(element)};${writeSides(element.style)}`);
}
