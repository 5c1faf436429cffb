/** A sign-in address comes from the server, so only a web address may be handed to the browser. */
export function parseBrowserAuthUrl(text: string): URL | undefined {
  const url = URL.parse(text);
  return url?.protocol === 'https:' || url?.protocol === 'http:' ? url : undefined;
}
