/** What follows a Markdown link's text, up to the end of its address, or to the next blank where that is not plain. */
const LINK_TARGET = /(?<=\]\()(?:(?:[^()]|\([^()]*\))+(?=\))|[^\s)]\S*)/g;

/** The editor shows only the text of a link, but its address goes out too. */
export function LinkTargets({ markdown }: { markdown: string }) {
  const targets = [...new Set(markdown.match(LINK_TARGET))];
  if (targets.length === 0) return null;
  return (
    <p className="wrap-anywhere px-3 pb-2 text-muted-foreground text-xs">Links to {targets.join(', ')}</p>
  );
}
