/*
 * Draws one assistant row of a transcript: a finished run of blocks, or the text that is still
 * arriving. Both become one list of blocks, which is split so that the thoughts are joined into
 * one foldable block at the top and each text gets its own markdown block below. A finished run
 * that ends a turn also gets buttons to copy and to fork. The platform actions are rebuilt with
 * the entry's `cwd` and provided to the whole row, so that links and the copy button work through
 * the same set.
 */
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { AssistantEntry as Entry } from '@ostral/core/transcript/session-entry';
import { isFinalAnswer } from '@ostral/core/transcript/turns';
import { Check, ChevronRight, Copy, GitFork } from 'lucide-react';
import { useContext, useMemo, useState } from 'react';
import { PlatformActionsProvider, usePlatformActionsContext } from '../../platform/platform-actions';
import '../../rich-content/copied-selection';
import { markdownToHtml, markdownToText } from '../../rich-content/markdown/copied-text';
import { MemoizedMarkdown } from '../../rich-content/markdown/markdown-renderer';
import { WrittenAtContext } from '../../rich-content/written-at';
import { useStreamingText } from '../../stores/session/session-hooks';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { PastDay } from '../../ui/past-day';
import { useCopy } from '../../ui/use-copy';
import { withAnswerFolder } from '../session-file-actions';
import { OutOfViewContext } from '../transcript/out-of-view-context';
import type { TranscriptRenderItem } from '../transcript/render-item';
import type { LinkHandlers, TranscriptHandlers } from '../transcript/transcript-handlers';
import { entryCopyText } from './entry-copy-text';

/**
 * `isArriving` changes only how the renderer treats the far parts of a text. `isNested` sets off
 * what was written under a parent tool call with an indent and a line at its left.
 */
function AssistantTextBlock({
  text,
  isNested,
  isArriving,
  onOpenUrl,
  onOpenFile,
}: LinkHandlers & { text: string; isNested: boolean; isArriving: boolean }) {
  return (
    <MemoizedMarkdown
      writtenIn="chat"
      className={cn('select-text text-base', isNested && 'ml-1.5 border-l pl-3')}
      farParts={isArriving ? 'skipped' : 'unparsed'}
      onUrlClick={onOpenUrl}
      onFileClick={onOpenFile}
    >
      {text}
    </MemoizedMarkdown>
  );
}

/**
 * The thoughts are put into the document only while the block is open. Whether it is open is local
 * state, so a row that is mounted anew starts closed.
 */
function ThinkingBlock({ thinking }: { thinking: string }) {
  const [open, setOpen] = useState(false);
  return (
    <div
      data-thinking-block="true"
      data-search-exclude="true"
      data-reasoning-content="sdk-thinking"
      className="select-none text-muted-foreground italic"
    >
      <button
        type="button"
        aria-expanded={open}
        className="focus-ring flex h-6 items-center gap-2 rounded-md pr-1 italic transition-colors hover:text-foreground"
        onClick={() => setOpen(!open)}
      >
        <ChevronRight className={cn('size-3.5 transition-transform duration-150', open && 'rotate-90')} />
        {open ? 'Hide thinking' : 'Show thinking'}
      </button>
      {open && (
        <p className="wrap-anywhere mt-1 ml-1.5 whitespace-pre-wrap border-l-2 pl-3.5 leading-relaxed">
          {thinking}
        </p>
      )}
    </div>
  );
}

interface ResponseActionsProps {
  entry: Entry;
  /**
   * Shows the day only where the entry also has a timestamp.
   */
  isDayEnd?: boolean;
  /**
   * Left out where the entry cannot be forked, and then no fork button is drawn.
   */
  onFork?: (uuid: string) => void;
}

/**
 * Out of view, an empty div of fixed height takes the place of the buttons, so that their icons
 * are not in the document at all.
 */
function AssistantResponseActions({ entry, isDayEnd, onFork }: ResponseActionsProps) {
  // The hooks here and the `useContext` in the condition below all run before the early return, so
  // their order stays the same when a row goes out of view and comes back.
  const { copied, copy } = useCopy();
  const { onReadFile } = usePlatformActionsContext();
  function copyEntry(): void {
    // Taken from the whole entry and not from the blocks of this row, so tool calls are copied too
    // although this row draws none. The same markdown gives both the plain text and the HTML of
    // the copy.
    const text = entryCopyText(entry);
    void copy(markdownToText(text, onReadFile), markdownToHtml(text, onReadFile, 'chat'));
  }
  // The browser visits every icon of the document on each frame, even those that it does not lay out.
  if (useContext(OutOfViewContext)) return <div className="h-6" />;
  return (
    <div className="-ml-1 flex items-center gap-0.5">
      <IconButton size="sm" label={copied ? 'Copied' : 'Copy response'} onClick={copyEntry}>
        {copied ? <Check className="text-success" /> : <Copy />}
      </IconButton>
      {onFork && (
        // Hidden by a style, so that the start and the end of a turn do not draw every earlier response again.
        <IconButton
          size="sm"
          label="Fork from here"
          className="in-data-[agent=running]:hidden"
          onClick={() => onFork(entry.uuid)}
        >
          <GitFork />
        </IconButton>
      )}
      {isDayEnd && entry.timestamp && <PastDay event="Written" time={entry.timestamp} />}
    </div>
  );
}

interface AssistantEntryProps extends TranscriptHandlers {
  /** One run of text and thinking, or the place of the text that is still arriving. */
  item: Extract<TranscriptRenderItem, { kind: 'assistant' | 'streaming' }>;
  /** This row alone follows the chat's arriving text, so a delta draws nothing else. */
  sessionId?: string;
}

export function AssistantEntry({ item, sessionId, onOpenUrl, onForkAssistantMessage }: AssistantEntryProps) {
  // Undefined exactly while the text is arriving. The choices below between entry and stream hang
  // on it.
  const run = item.kind === 'assistant' ? item : undefined;
  // A hook cannot be left out, so a finished run calls it without a session, and does not follow
  // the stream of its chat.
  const streaming = useStreamingText(run ? undefined : sessionId);
  // Arriving text is treated as a run of one text block, which is empty until the stream has
  // something to show.
  const blocks: ContentBlock[] = run?.blocks ?? [{ type: 'text', text: streaming?.text ?? '' }];
  const isNested = Boolean(run ? run.entry.parent_tool_use_id : streaming?.parentToolUseId);
  const texts = blocks.filter((block) => block.type === 'text');
  // Takes the thoughts out of their places between the texts. Thinking "a", text "b", thinking "c"
  // is drawn as one block with "a", a blank line and "c", and then "b" below it.
  const thoughts = blocks.flatMap((block) => (block.type === 'thinking' ? String(block.thinking) : []));
  const chatActions = usePlatformActionsContext();
  const cwd = run?.entry.cwd;
  // Each delta draws this row again. The memo keeps the same actions through that, so they change
  // only with the chat's actions or the `cwd`, which is undefined while text is arriving.
  const actions = useMemo(() => withAnswerFolder(chatActions, cwd), [chatActions, cwd]);
  return (
    <PlatformActionsProvider actions={actions}>
      <article
        aria-label="Ostral"
        data-entry-type={item.kind}
        data-target-uuid={streaming?.targetUuid}
        className="space-y-2"
      >
        {thoughts.length > 0 && <ThinkingBlock thinking={thoughts.join('\n\n')} />}
        <WrittenAtContext value={run?.entry.timestamp}>
          {texts.map((block, index) => (
            <AssistantTextBlock
              key={index}
              text={block.text}
              isNested={isNested}
              isArriving={run === undefined}
              onOpenUrl={onOpenUrl}
              onOpenFile={actions.onOpenFile}
            />
          ))}
        </WrittenAtContext>
        {run?.isTurnEnd && (
          <AssistantResponseActions
            entry={run.entry}
            isDayEnd={run.isDayEnd}
            onFork={isFinalAnswer(run.entry) ? onForkAssistantMessage : undefined}
          />
        )}
      </article>
    </PlatformActionsProvider>
  );
}
