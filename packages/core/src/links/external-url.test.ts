/*
 * Pins which URLs pass: the case of the scheme does not matter, and text that does not parse is
 * refused like a forbidden scheme.
 */
import { expect, test } from 'vitest';
import { assertAllowedExternalUrl } from './external-url';

test.each(['HTTPS://example.com', 'mailto:someone'])('allows %s', (url) => {
  expect(assertAllowedExternalUrl(url)).toBeInstanceOf(URL);
});

test.each(['file:///etc/passwd', 'data:text/plain,x', 'ostral://open', 'example'])('refuses %s', (url) => {
  expect(() => assertAllowedExternalUrl(url)).toThrow('Only http, https, and mailto URLs are allowed');
});
