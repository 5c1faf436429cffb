export function hostLabel({ hostname }: URL): string {
  return hostname.replace(/^www\./, '') || 'hosted-mcp';
}
