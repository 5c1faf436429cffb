/*
 * Renders a complete HTML document around a title and a body, with its styles inline, so that a
 * page needs no second request. The title serves both the browser's tab and the heading. The style
 * sheet goes in raw because a browser decodes no entities inside a style element: escaped quotes
 * and angle brackets would break its rules. It is a constant, and nothing that varies may be put
 * into it.
 */
import type { Context } from 'hono';
import { html, raw } from 'hono/html';
import type { ContentfulStatusCode } from 'hono/utils/http-status';

/**
 * What the `html` tag returns: markup, or a promise of it when something interpolated is
 * asynchronous, which is why a page may be a promise too. A body built as a plain string would
 * show its tags as text.
 */
export type Markup = ReturnType<typeof html>;

/** The application's own colours and fonts. */
const STYLE = `
:root { color-scheme: light dark; --ground: light-dark(#fcfcfa, #21201d); --ink: light-dark(#252116, #f7f7f5);
  --paper: light-dark(#fefefe, #292825); --muted: color-mix(in srgb, var(--ink) 67%, var(--ground));
  --line: color-mix(in srgb, var(--ink) 10%, transparent);
  --danger: color-mix(in srgb, light-dark(#dc2626, #ef4444) 72%, var(--ink)); }
* { box-sizing: border-box; }
body { margin: 0; padding: 12vh 20px 48px; font: 14px/1.55 -apple-system, BlinkMacSystemFont, "Segoe UI Variable Text",
  "Segoe UI", "Adwaita Sans", Cantarell, Ubuntu, "Inter Variable", Inter, "Noto Sans",
  "Liberation Sans", system-ui, sans-serif;
  -webkit-font-smoothing: antialiased; color: var(--ink); background: var(--ground); }
main { max-width: 440px; margin: auto; padding: 32px; background: var(--paper); border: 1px solid var(--line);
  border-radius: 12px; box-shadow: 0 1px 2px rgb(0 0 0 / 0.05); }
main.wide { max-width: 760px; }
h1 { margin: 0 0 6px; font-size: 20px; font-weight: 600; letter-spacing: -0.01em; }
h2 { margin: 24px 0 4px; font-size: 14px; font-weight: 600; }
p { margin: 0 0 12px; color: var(--muted); }
a { color: inherit; }
label { display: block; margin-top: 18px; font-weight: 500; }
small { display: block; margin-top: 6px; font-size: 12px; color: var(--muted); }
input, button { width: 100%; height: 38px; padding: 0 12px; font: inherit; border-radius: 8px; }
input { margin-top: 6px; font-weight: 400; color: inherit; background: none; border: 1px solid var(--line); }
button { margin-top: 24px; font-weight: 500; color: var(--paper); background: var(--ink); border: 0; cursor: pointer; }
details { margin-top: 18px; }
summary { display: flex; gap: 8px; align-items: center; color: var(--muted); cursor: pointer; }
summary::before { width: 6px; height: 6px; margin-inline: 2px; content: ""; border: solid; border-width: 1.5px 1.5px 0 0;
  transform: rotate(45deg); }
[open] > summary::before { transform: translateY(-2px) rotate(135deg); }
pre { margin: 0 0 12px; font: inherit; white-space: pre-wrap; overflow-wrap: anywhere; }
[role=alert] { margin: 18px 0 0; color: var(--danger); }
`;

/** A script-free page. Whatever is interpolated into `html` is escaped. */
export function answerPage(
  c: Context,
  {
    title,
    body,
    status = 200,
    wide = false,
  }: { title: string; body: Markup; status?: ContentfulStatusCode; wide?: boolean },
): Response | Promise<Response> {
  // The policy refuses whatever it does not name, so a script, an image or a web font added to a
  // page stays blocked until it gets a directive here. The inline style element needs
  // 'unsafe-inline'. Form targets and framing do not fall back to default-src and have to be
  // listed themselves: forms may post only to this origin, and no page may frame this one.
  return c.html(
    html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>${title}</title>
    <style>${raw(STYLE)}</style>
  </head>
  <body><main class="${wide ? 'wide' : ''}"><h1>${title}</h1>${body}</main></body>
</html>`,
    status,
    {
      'cache-control': 'no-store',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      'referrer-policy': 'same-origin',
    },
  );
}
