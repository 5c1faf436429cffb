/*
 * Lists ready-made servers, narrows them by a typed query and hands the chosen one to the parent
 * for review. The list is loaded over the bridge through a cache, and the picker shows an error
 * with a retry, a spinner or the cards, depending on what the cache entry holds. Filtering runs
 * locally on the loaded list, so typing sends no request.
 */
import type { LocalMcpStarterCandidate } from '@ostral/core/local-mcp/candidates';
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';
import { Button } from '../../ui/button';
import { ColorPill } from '../../ui/color-pill';
import { EmptyMessage } from '../../ui/empty-state';
import { ErrorState } from '../../ui/error-state';
import { Spinner } from '../../ui/spinner';
import { SearchInput } from '../../ui/text-input';
import { TRANSPORT_LABELS, TransportIcon } from '../transport';

/**
 * Built once at module level, so that mounting the picker again does not create a new cache.
 */
const starterCache = createKeyedCache({
  scope: 'account',
  load: () => rpc('localMcp.listStarterCandidates'),
});

interface StarterPickerProps {
  disabled: boolean;
  onReview: (starter: LocalMcpStarterCandidate) => void;
}

/**
 * Shows the first setup requirement alone, cut to one line; an empty list leaves that line blank.
 * The button's label for screen readers includes the name, because the visible word is the same on
 * each card.
 */
function LocalMcpStarterCard({
  starter,
  disabled,
  onReview,
}: StarterPickerProps & { starter: LocalMcpStarterCandidate }) {
  const { displayName, description, transport, setupRequirements } = starter;
  return (
    <li className="flex flex-col gap-1.5 rounded-xl border p-3">
      <div className="flex items-center gap-2">
        <span className="truncate font-medium">{displayName}</span>
        <ColorPill>Built-in</ColorPill>
      </div>
      <p className="flex-1 text-muted-foreground text-xs leading-normal">{description}</p>
      <div className="mt-1 flex items-end justify-between gap-2">
        <div className="min-w-0 text-2xs text-muted-foreground">
          <p className="flex items-center gap-1 font-medium">
            <TransportIcon transport={transport} className="size-3" />
            {TRANSPORT_LABELS[transport]}
          </p>
          <p className="truncate">{setupRequirements[0]}</p>
        </div>
        <Button
          variant="outline"
          size="xs"
          aria-label={`Review ${displayName}`}
          disabled={disabled}
          onClick={() => onReview(starter)}
        >
          Review
        </Button>
      </div>
    </li>
  );
}

export function StarterPicker(props: StarterPickerProps) {
  // The loader takes no arguments, so the key has no parts: one list serves whichever workspace is
  // open.
  const { data: starters, error, refetch } = starterCache.useEntry([]);
  const [query, setQuery] = useState('');
  // Tested before the data, so an error is shown even if the entry still holds starters. These
  // early returns must stay below the hooks, because React needs the same hooks to run on every
  // render.
  if (error)
    return <ErrorState title="Could not load the starters" description={error.message} onRetry={refetch} />;
  // Neither error nor data means the list is still loading. An empty array is truthy, so it passes
  // this line and ends at the "No starter matches" message.
  if (!starters) return <Spinner className="m-auto text-lg text-muted-foreground" />;

  // The query is turned into a matcher once per render, which then tests the name and description
  // of each starter together.
  const isFound = wordFilter(query);
  const matches = starters.filter(({ displayName, description }) => isFound(displayName, description));
  return (
    <>
      <SearchInput
        placeholder="Search starters"
        autoFocus
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      {matches.length === 0 ? (
        <EmptyMessage
          title="No starter matches"
          description="Add the server by its URL or its GitHub repository instead."
        />
      ) : (
        <ul className="-mx-5 grid min-h-0 content-start gap-2 overflow-y-auto px-5 sm:grid-cols-2">
          {matches.map((starter) => (
            <LocalMcpStarterCard key={starter.id} starter={starter} {...props} />
          ))}
        </ul>
      )}
    </>
  );
}
