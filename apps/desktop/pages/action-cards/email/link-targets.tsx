/**
 * The address that follows a Markdown link's text, with its title. From brackets that are nested deeper, all up to the next
 * blank. In a quote, the address may stand behind the ">" of the next line.
 */
const LINK_TARGET =
  /\]\([\s>]*((?:<[^<>\n]+>|(?:\\\S|[^\s()\\]|\([^\s()\\]*\))*(?:[(\\]\S*)?)(?:\s[\s>]*(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\((?:\\.|[^()\\])*\)))?)/g;

/** The editor shows only the text of a link, but its address and title go out too. */
export function LinkTargets({ markdown }: { markdown: string }) {
  const targets = [...new Set([...markdown.matchAll(LINK_TARGET)].map(([, target]) => target))].filter(
    Boolean,
  );
  if (targets.length === 0) return null;
  return (
    <p className="wrap-anywhere px-3 pb-2 text-muted-foreground text-xs">Links to {targets.join(', ')}</p>
  );
}
