/** What a shared chat adds to the page, in the page's own colours. */
export const SHARED_CHAT_STYLE = `
main { --tint: color-mix(in srgb, var(--ink) 5%, transparent); }
section { overflow-wrap: anywhere; }
section.user { width: fit-content; max-width: 80%; margin: 24px 0 12px auto; padding: 10px 16px; border-radius: 16px;
  background: var(--tint); }
section.user p { white-space: pre-wrap; }
section.user > :last-child { margin-bottom: 0; }
section p { color: inherit; }
section :is([dir], td, th, a, :not(pre) > code) { unicode-bidi: plaintext; }
section :is(h1, h2, h3, h4, h5, h6) { margin: 20px 0 8px; font-size: 15px; font-weight: 600; }
section :is(h1, h2) { font-size: 16px; }
section :is(ul, ol) { margin: 0 0 12px; padding-inline-start: 1.5em; }
section .numbered { padding-inline-start: max(1.5em, 0.75em + 1ch * var(--digits)); list-style: none; }
section .point-number { color: var(--muted); font-variant-numeric: tabular-nums; }
section .point-number::before { display: inline-block; content: "";
  margin-inline-start: calc(-1ch * (var(--digits) + 0.95)); }
section li { margin: 4px 0; }
section li > :is(p, ul, ol) { margin: 4px 0; }
section .contains-task-list { padding: 0; list-style: none; }
section input { width: auto; height: auto; margin: 0 6px 0 0; }
section blockquote { margin: 0 0 12px; padding-inline-start: 12px; border-inline-start: 2px solid var(--line); }
section hr { margin: 20px 0; border: 0; border-top: 1px solid var(--line); }
section code { padding: 2px 4px; font: 0.92em ui-monospace, monospace; background: var(--tint); border-radius: 4px; }
section .formula { display: block; margin: 0 0 12px; overflow: auto hidden; }
section pre { padding: 12px; overflow-x: auto; white-space: pre; background: var(--tint); border-radius: 8px; }
section pre code { padding: 0; background: none; }
.table { margin: 0 0 12px; overflow-x: auto; border: 1px solid var(--line); border-radius: 8px; }
.table table { width: 100%; border-collapse: collapse; }
.table :is(th, td) { padding: 6px 12px; text-align: start; border-bottom: 1px solid var(--line); }
.table tr:last-child > td { border-bottom: 0; }
.table caption { padding: 6px 12px; color: var(--muted); text-align: start; border-bottom: 1px solid var(--line); }
.result { padding: 10px 12px; color: inherit; font-weight: 500; border: 1px solid var(--line); border-radius: 12px; }
.tools { margin: 0 0 12px; color: var(--muted); }
.tools ul { margin: 4px 0 0; padding-inline-start: 28px; list-style: none; }
.count { margin-inline: 4px; padding: 1px 6px; font-size: 12px; background: var(--tint); border-radius: 5px; }
.questions { margin: 0 0 12px; padding: 4px 12px; background: var(--tint); border-radius: 12px; }
.questions div { display: flex; gap: 12px; justify-content: space-between; padding: 6px 0; }
.questions dd { margin: 0; font-weight: 500; text-align: end; }
`;
