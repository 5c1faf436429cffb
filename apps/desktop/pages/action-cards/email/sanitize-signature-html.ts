import DOMPurify from 'dompurify';

/** A signature is the mail provider's HTML. A style sheet or a form in it would reach beyond its preview. */
export function sanitizeSignatureHtml(html: string): string {
  const template = document.createElement('template');
  template.innerHTML = DOMPurify.sanitize(html, {
    USE_PROFILES: { html: true },
    ADD_ATTR: ['referrerpolicy', 'data-os'],
    FORBID_TAGS: ['style', 'form'],
    FORBID_ATTR: ['class', 'id'],
  });
  for (const link of template.content.querySelectorAll('[href]')) {
    if (!/^https?:\/\//i.test(link.getAttribute('href') ?? '')) link.removeAttribute('href');
  }
  for (const image of template.content.querySelectorAll('img')) {
    const original = image.getAttribute('data-os') ?? '';
    if (/^https:\/\//i.test(original)) image.setAttribute('src', original);
    image.setAttribute('referrerpolicy', 'no-referrer');
    if (!image.hasAttribute('alt')) image.setAttribute('alt', '');
  }
  return template.innerHTML;
}
