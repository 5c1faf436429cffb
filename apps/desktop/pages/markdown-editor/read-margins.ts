/** Pages may name the sides by the direction of the text. */
const SIDES = {
  'margin-block-start': 'margin-top',
  'margin-block-end': 'margin-bottom',
  'padding-block-start': 'padding-top',
  'padding-block-end': 'padding-bottom',
};

/** Word and the programs of a Mac say in rules how much room their paragraphs have. The last rule for one counts. */
export function readMargins(page: DocumentFragment): void {
  const sheet = new CSSStyleSheet();
  const rules = [...page.querySelectorAll('style')].map(({ textContent }) => textContent).join('\n');
  sheet.replaceSync(rules.replace(/<!--|-->/g, ''));
  for (const rule of [...sheet.cssRules].reverse()) {
    if (!(rule instanceof CSSStyleRule)) continue;
    for (const { style } of page.querySelectorAll<HTMLElement>(rule.selectorText)) {
      style.marginTop ||= rule.style.marginTop;
      style.marginBottom ||= rule.style.marginBottom;
    }
  }
  for (const { style } of page.querySelectorAll<HTMLElement>('[style*="-block"]'))
    for (const [name, side] of Object.entries(SIDES))
      style.setProperty(side, style.getPropertyValue(name) || style.getPropertyValue(side));
  for (const unseen of page.querySelectorAll('style, title')) unseen.remove();
}
