/*
 * A search field above a grid of emoji buttons, filtered on each render from a fixed table of
 * emoji and keyword pairs. The picker keeps just the search text: the chosen emoji belongs to the
 * parent, which hears of a click through `onSelect`.
 */
import { useState } from 'react';
import { SearchInput } from '../../ui/text-input';
import { emojiKeywordTable } from './emoji-keywords';

export function EmojiPicker({
  selected,
  onSelect,
}: {
  selected: string | null;
  onSelect: (emoji: string) => void;
}) {
  const [search, setSearch] = useState('');
  const query = search.trim().toLowerCase();
  // A blank search matches every row, so the whole table shows until something is typed. The query
  // counts as one piece: "red heart" needs those words side by side in that order.
  const rows = emojiKeywordTable.filter(([, keywords]) => keywords.includes(query));
  return (
    <div className="flex min-h-0 flex-col gap-2">
      <SearchInput
        value={search}
        aria-label="Search emoji"
        placeholder="Search emoji…"
        onChange={(event) => setSearch(event.target.value)}
      />
      {rows.length === 0 && <p className="py-6 text-center text-muted-foreground">No emoji found</p>}
      <div className="grid max-h-75 grid-cols-7 justify-items-center gap-y-0.5 overflow-y-auto empty:hidden">
        {rows.map(([emoji, keywords]) => (
          <button
            key={emoji}
            type="button"
            title={keywords.split(' ')[0]}
            aria-pressed={emoji === selected}
            className="focus-ring size-8 rounded-md text-[18px] ring-inset hover:bg-foreground/6 aria-pressed:bg-accent/15"
            onClick={() => onSelect(emoji)}
          >
            {emoji}
          </button>
        ))}
      </div>
    </div>
  );
}
