/*
 * Draws a JSON value as nested rows that can be opened, closed and copied one by one. JsonTree
 * settles how deep the tree starts open, and JsonNode hands filled objects and lists to Container,
 * which calls JsonNode again for its entries with one level less. Other values end the recursion
 * as a single row. Open state lives in each container, not in the tree.
 */
import { formatExactJson } from '@ostral/core/json/exact-json';
import { Check, ChevronRight, Copy } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { cn } from '../../ui/cn';
import { useCopy } from '../../ui/use-copy';
import { useCopiedSource } from '../copied-selection';

const MAX_TEXT_LENGTH = 100;
/** A list of any length is drawn in pieces of this many rows. */
const MAX_ENTRIES = 100;
/**
 * Limits only what starts open. Rows that the user opens later are not counted against it.
 */
const MAX_OPEN_ROWS = 600;

interface NodeProps<Value> {
  /**
   * Missing for the root. Entries of a list get their index as the name, since Object.entries
   * yields it as the key.
   */
  name?: string;
  value: Value;
  /** How many levels, this one included, start open. */
  openDepth: number;
}

/**
 * Copies the value it is given, not the text drawn in the row, so a shortened text or a closed
 * object is still copied whole. A string is copied without quotes or escapes.
 */
function Line({ value, children }: { value: unknown; children: ReactNode }) {
  const { copied, copy } = useCopy();
  return (
    <div className="group/line flex items-start">
      {children}
      <button
        type="button"
        aria-label="Copy value"
        className={cn(
          'focus-ring ml-1 shrink-0 rounded-sm p-1.25 text-muted-foreground hover:text-foreground focus-visible:opacity-100 group-hover/line:opacity-100',
          !copied && 'opacity-0',
        )}
        onClick={() => copy(typeof value === 'string' ? value : formatExactJson(value))}
      >
        {copied ? <Check className="size-2.5 text-success" /> : <Copy className="size-2.5" />}
      </button>
    </div>
  );
}

function FieldName({ name }: { name?: string }) {
  // Compared with undefined so that an empty key, which JSON allows, still shows its colon.
  return name === undefined ? null : <span className="max-w-2/3 shrink-0 text-foreground">{name}: </span>;
}

function TextValue({ text }: { text: string }) {
  const [whole, setWhole] = useState(false);
  // A text of exactly 100 characters is shown as it is. One of 101 is cut to 100 and becomes a
  // button that toggles the rest.
  if (text.length <= MAX_TEXT_LENGTH) return <span className="text-success-text">"{text}"</span>;
  return (
    <button
      type="button"
      aria-expanded={whole}
      className="focus-ring select-text text-left text-success-text"
      onClick={() => setWhole(!whole)}
    >
      "{whole ? text : `${text.slice(0, MAX_TEXT_LENGTH)}...`}"
    </button>
  );
}

function Container({ name, value, openDepth }: NodeProps<object>) {
  // The depth is read only when the row is first created. Closing a container removes its
  // children, so on reopening they start again from their own depth and forget what was opened in
  // them.
  const [open, setOpen] = useState(openDepth > 0);
  // Kept here, so it outlasts closing this container. With 250 entries the count goes 100, 200,
  // 300, and the button disappears at the last step.
  const [shownCount, setShownCount] = useState(MAX_ENTRIES);
  const entries = Object.entries(value);
  const [opening, closing] = Array.isArray(value) ? '[]' : '{}';
  return (
    <>
      <Line value={value}>
        <button
          type="button"
          aria-expanded={open}
          className="focus-ring -ml-4 select-text rounded-sm text-left"
          onClick={() => setOpen(!open)}
        >
          <ChevronRight className={cn('mr-1 inline size-3 transition-transform', open && 'rotate-90')} />
          <FieldName name={name} />
          {open ? opening : `${opening}…${closing}`}
          <span className="ml-2 select-none font-sans text-2xs">
            {entries.length === 1 ? '1 item' : `${entries.length} items`}
          </span>
        </button>
      </Line>
      {open && (
        <>
          <div className="-ml-2.5 border-l pl-6">
            {entries.slice(0, shownCount).map(([key, field]) => (
              <JsonNode key={key} name={key} value={field} openDepth={openDepth - 1} />
            ))}
            {entries.length > shownCount && (
              <button
                type="button"
                className="focus-ring rounded-sm font-sans text-foreground hover:underline"
                onClick={() => setShownCount(shownCount + MAX_ENTRIES)}
              >
                Show more ({(entries.length - shownCount).toLocaleString()} left)
              </button>
            )}
          </div>
          <div>{closing}</div>
        </>
      )}
    </>
  );
}

function JsonNode({ name, value, openDepth }: NodeProps<unknown>) {
  // An empty object or list has nothing to open, so it is drawn as a plain row. The null check is
  // needed because typeof null is 'object' and Object.keys would throw on it.
  if (typeof value === 'object' && value !== null && Object.keys(value).length > 0)
    return <Container name={name} value={value} openDepth={openDepth} />;
  return (
    <Line value={value}>
      <FieldName name={name} />
      {typeof value === 'string' ? (
        <TextValue text={value} />
      ) : (
        <span className={cn(typeof value !== 'object' && 'text-info-text')}>{formatExactJson(value)}</span>
      )}
    </Line>
  );
}

/** How many levels can start open without drawing more rows than one wants to wait for. */
function affordableDepth(value: unknown): number {
  // Walks the tree level by level, starting from the root alone.
  let level = [value];
  let rows = 0;
  for (let depth = 0; level.length > 0; depth++) {
    level = level.flatMap((node) =>
      typeof node === 'object' && node !== null ? Object.values(node).slice(0, MAX_ENTRIES) : [],
    );
    // A list of 5,000 adds only 100 here, because a container first draws no more than that.
    rows += level.length;
    // A list of 50 objects with 20 fields each gives 50 rows at depth 0 and 1,050 at depth 1, so 1
    // is returned: the list opens and its objects stay closed.
    if (rows > MAX_OPEN_ROWS) return Math.max(depth, 1);
  }
  // The whole tree fits. Infinity less one is still Infinity, so each level below starts open too.
  return Number.POSITIVE_INFINITY;
}

/** A JSON value as a collapsible tree. Without a depth, as much of it is open as can be drawn at once. */
export function JsonTree({ value, openDepth }: { value: unknown; openDepth?: number }) {
  // A given depth of 0 is kept and starts the tree closed; only a missing one is worked out.
  const depth = useMemo(() => openDepth ?? affordableDepth(value), [value, openDepth]);
  const source = useCopiedSource(() => formatExactJson(value));
  return (
    <div
      data-copied-as={source}
      className="wrap-anywhere whitespace-pre-wrap pl-4 font-mono text-muted-foreground text-xs leading-5"
    >
      <JsonNode value={value} openDepth={depth} />
    </div>
  );
}
