import { escapeHtml } from '@ostral/core/text/escape-markup';

/** What the browser shows after an MCP server's authorisation. The message may quote the URL's query. */
export function buildCustomMcpOAuthReturnHtml(message: string): string {
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Returning to Ostral...</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #fafaf9; color: #1c1917; font-family: system-ui, sans-serif; }
  main { max-width: 28rem; padding: 1.5rem; text-align: center; }
  h1 { margin: 0 0 0.5rem; font-size: 15px; font-weight: 600; }
  p { margin: 0; font-size: 13px; color: #6b6560; }
</style>
</head>
<body><main><h1>Ostral</h1><p>${escapeHtml(message)}</p></main></body>
</html>
`;
}
